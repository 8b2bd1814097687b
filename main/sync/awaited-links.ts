// Which references of the shop's records wait for something that has not arrived from the cloud.
import { noteTypes, readNotes } from "./outgoing/notes.ts";

/** Those of the products whose tax category has not arrived. */
export const productsAwaitingTax = (productIds: readonly string[]): ReadonlySet<string> =>
  new Set(readNotes(noteTypes.awaited("Product", "taxCategoryId"), productIds).keys());
