import type { TextTree } from "../../text.ts";

export const queue = {
  title: ["File d’attente", "File d’attente", "File d’attente"],
  pending: ["En attente", "En attente", "En attente"],
  syncing: ["En cours d’envoi", "En cours d’envoi", "En cours d’envoi"],
  synced: ["Envoyés", "Envoyés", "Envoyés"],
  failed: ["En échec", "En échec", "En échec"],
  conflicts: ["Conflits", "Conflits", "Conflits"],
  quarantined: ["En quarantaine", "En quarantaine", "En quarantaine"],
  inboxWaiting: ["Reçus à traiter", "Reçus à traiter", "Reçus à traiter"],
  inboxBlocked: ["Reçus bloqués", "Reçus bloqués", "Reçus bloqués"],
  lastLog: ["Dernier log", "Dernier log", "Dernier log"],
} as const satisfies TextTree;
