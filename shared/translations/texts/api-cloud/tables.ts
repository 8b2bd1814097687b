/*
 * Titles the three API Cloud tables: events going out, events coming in, and the synchronisation
 * log.
 */
import type { TextTree } from "../../text.ts";

export const tables = {
  outboxTitle: ["Envois vers le Cloud", "Outgoing to the Cloud", "Envios para a Cloud"],
  inboxTitle: ["Réceptions du Cloud", "Received from the Cloud", "Receções da Cloud"],
  logTitle: ["Journal de synchronisation", "Synchronisation log", "Registo de sincronização"],
} as const satisfies TextTree;
