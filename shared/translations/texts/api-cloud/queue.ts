/*
 * Names the counters of the synchronisation queue, covering outgoing events, received events and
 * the latest log entry.
 */
import type { TextTree } from "../../text.ts";

/**
 * These labels describe groups of events, hence plurals such as "Envoyés" and "Pendentes", while
 * syncStatus uses the singular for one event.
 */
export const queue = {
  title: ["File d’attente", "Queue", "Fila de espera"],
  pending: ["En attente", "Pending", "Pendentes"],
  syncing: ["En cours d’envoi", "Being sent", "A enviar"],
  synced: ["Envoyés", "Sent", "Enviados"],
  failed: ["En échec", "Failed", "Com falha"],
  conflicts: ["Conflits", "Conflicts", "Conflitos"],
  quarantined: ["En quarantaine", "In quarantine", "Em quarentena"],
  inboxWaiting: ["Reçus à traiter", "Received, to process", "Recebidos a tratar"],
  inboxBlocked: ["Reçus bloqués", "Received, blocked", "Recebidos bloqueados"],
  lastLog: ["Dernier log", "Last log entry", "Último registo"],
} as const satisfies TextTree;
