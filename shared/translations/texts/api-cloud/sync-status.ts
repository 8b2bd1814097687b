/*
 * Translates the status code of a single synchronised event into a label. The upper-case keys are
 * the codes themselves, so a lookup works when the code is spelt exactly as here.
 */
import type { TextTree } from "../../text.ts";

/**
 * SKIPPED is worded as kept but not applied, so that users do not take the event for lost.
 */
export const syncStatus = {
  PENDING: ["En attente", "Pending", "Pendente"],
  SYNCING: ["Synchronisation", "Synchronising", "A sincronizar"],
  SYNCED: ["Synchronisé", "Synchronised", "Sincronizado"],
  SUPERSEDED: ["Remplacé", "Replaced", "Substituído"],
  APPLIED: ["Appliqué", "Applied", "Aplicado"],
  SKIPPED: ["Conservé sans application", "Kept, not applied", "Mantido sem aplicação"],
  FAILED: ["Échec", "Failed", "Falhou"],
  CONFLICT: ["Conflit", "Conflict", "Conflito"],
  QUARANTINED: ["Quarantaine", "Quarantine", "Quarentena"],
  BLOCKED_PROTOCOL: ["Protocole non supporté", "Protocol not supported", "Protocolo não suportado"],
} as const satisfies TextTree;
