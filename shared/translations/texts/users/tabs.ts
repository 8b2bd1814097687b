/*
 * Labels the tabs of the user area in French, English and Portuguese, in that order, because a
 * text's place in its array decides its language.
 */
import type { TextTree } from "../../text.ts";

export const tabs = {
  users: ["Utilisateurs", "Users", "Utilizadores"],
  roles: ["Rôles & permissions", "Roles & permissions", "Funções e permissões"],
  securityLog: ["Journal sécurité", "Security log", "Registo de segurança"],
  auditLogs: ["Audit logs", "Audit log", "Registo de auditoria"],
  activation: ["Activation", "Activation", "Ativação"],
  devices: ["Appareils connectés", "Connected devices", "Dispositivos ligados"],
} as const satisfies TextTree;
