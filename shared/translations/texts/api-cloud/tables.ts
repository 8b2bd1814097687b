import type { TextTree } from "../../text.ts";

export const tables = {
  outboxTitle: ["apiCloud.tables.outboxTitle", "apiCloud.tables.outboxTitle", "apiCloud.tables.outboxTitle"],
  inboxTitle: ["apiCloud.tables.inboxTitle", "apiCloud.tables.inboxTitle", "apiCloud.tables.inboxTitle"],
  logTitle: ["Journal de synchronisation", "Journal de synchronisation", "Journal de synchronisation"],
} as const satisfies TextTree;
