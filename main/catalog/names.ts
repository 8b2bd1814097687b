// Names that people type: blanks count once, and two names are the same whatever their letters' case.

export const normalizeName = (name: string): string => name.trim().replace(/\s+/g, " ");
export const nameKey = (name: string): string => normalizeName(name).toLowerCase();
