import type { TextTree } from "../../text.ts";

export const returnStatus = {
  TOTAL: ["Retour total", "Retour total", "Retour total"],
  PARTIAL: ["Retour partiel", "Retour partiel", "Retour partiel"],
  NONE: ["Aucun retour", "Aucun retour", "Aucun retour"],
} as const satisfies TextTree;
