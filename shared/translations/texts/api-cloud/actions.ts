/*
 * Wording of three Cloud actions: testing the connection, synchronising at once and renewing the
 * token.
 */
import type { TextTree } from "../../text.ts";

export const actions = {
  test: ["Tester connexion", "Test connection", "Testar a ligação"],
  syncNow: ["Synchroniser maintenant", "Synchronise now", "Sincronizar agora"],
  rotateToken: ["Renouveler le token", "Renew token", "Renovar a chave"],
} as const satisfies TextTree;
