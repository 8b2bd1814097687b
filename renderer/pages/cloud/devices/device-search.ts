/**
 * Splits accents from their letters, drops them and lowers case, so a search for "jose" finds
 * "José".
 */
const searchable = (text: string) =>
  text
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLocaleLowerCase();

/** Accents and case never matter. */
export const matchesSearch = (search: string, texts: readonly (string | null)[]): boolean =>
  searchable(texts.filter(Boolean).join(" ")).includes(searchable(search.trim()));
