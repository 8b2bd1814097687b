import type { TextTree } from "../../text.ts";

export const queue = {
  title: ["File d’attente", "File d’attente", "File d’attente"],
  pending: ["apiCloud.queue.pending", "apiCloud.queue.pending", "apiCloud.queue.pending"],
  syncing: ["apiCloud.queue.syncing", "apiCloud.queue.syncing", "apiCloud.queue.syncing"],
  synced: ["apiCloud.queue.synced", "apiCloud.queue.synced", "apiCloud.queue.synced"],
  failed: ["apiCloud.queue.failed", "apiCloud.queue.failed", "apiCloud.queue.failed"],
  conflicts: ["apiCloud.queue.conflicts", "apiCloud.queue.conflicts", "apiCloud.queue.conflicts"],
  quarantined: ["apiCloud.queue.quarantined", "apiCloud.queue.quarantined", "apiCloud.queue.quarantined"],
  inboxWaiting: ["Reçus à traiter", "Reçus à traiter", "Reçus à traiter"],
  inboxBlocked: ["Reçus bloqués", "Reçus bloqués", "Reçus bloqués"],
  lastLog: ["Dernier log", "Dernier log", "Dernier log"],
} as const satisfies TextTree;
