/*
 * Translates the three severity codes of log entries into readable labels.
 */
import type { TextTree } from "../../text.ts";

export const syncLevel = {
  INFO: ["Information", "Information", "Informação"],
  WARNING: ["Avertissement", "Warning", "Aviso"],
  ERROR: ["Erreur", "Error", "Erro"],
} as const satisfies TextTree;
