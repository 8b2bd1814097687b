// Normalises typed names: repeated spaces become one, and comparison ignores case.

export const normalizeName = (name: string): string => name.trim().replace(/\s+/g, " ");
export const nameKey = (name: string): string => normalizeName(name).toLowerCase();
