/*
 * Maps a sale's return state to its label, with NONE for no return.
 */
import type { TextTree } from "../../text.ts";

export const returnStatus = {
  TOTAL: ["Retour total", "Full return", "Devolução total"],
  PARTIAL: ["Retour partiel", "Partial return", "Devolução parcial"],
  NONE: ["Aucun retour", "No return", "Sem devolução"],
} as const satisfies TextTree;
