// Which references of the shop's records wait for something that has not arrived from the cloud.
import { readNotes } from "./outgoing/notes.ts";

export const linkNoteType = (table: string, field: string) => `Unlinked:${table}.${field}`;

/** Those of the products whose tax category has not arrived. */
export const productsAwaitingTax = (productIds: readonly string[]): ReadonlySet<string> =>
  new Set(readNotes(linkNoteType("Product", "taxCategoryId"), productIds).keys());
