import type { TextTree } from "../../text.ts";

export const tables = {
  outboxTitle: ["Envois vers le Cloud", "Envois vers le Cloud", "Envois vers le Cloud"],
  inboxTitle: ["Réceptions du Cloud", "Réceptions du Cloud", "Réceptions du Cloud"],
  logTitle: ["Journal de synchronisation", "Journal de synchronisation", "Journal de synchronisation"],
} as const satisfies TextTree;
