import type { TextTree } from "../../text.ts";

export const syncLevel = {
  INFO: ["Information", "Information", "Information"],
  WARNING: ["Avertissement", "Avertissement", "Avertissement"],
  ERROR: ["Erreur", "Erreur", "Erreur"],
} as const satisfies TextTree;
