import type { TextTree } from "../../text.ts";

export const syncStatus = {
  PENDING: ["En attente", "En attente", "En attente"],
  SYNCING: ["Synchronisation", "Synchronisation", "Synchronisation"],
  SYNCED: ["Synchronisé", "Synchronisé", "Synchronisé"],
  SUPERSEDED: ["Remplacé", "Remplacé", "Remplacé"],
  APPLIED: ["Appliqué", "Appliqué", "Appliqué"],
  SKIPPED: ["Conservé sans application", "Conservé sans application", "Conservé sans application"],
  FAILED: ["Échec", "Échec", "Échec"],
  CONFLICT: ["Conflit", "Conflit", "Conflit"],
  QUARANTINED: ["Quarantaine", "Quarantaine", "Quarantaine"],
  BLOCKED_PROTOCOL: ["Protocole non supporté", "Protocole non supporté", "Protocole non supporté"],
} as const satisfies TextTree;
