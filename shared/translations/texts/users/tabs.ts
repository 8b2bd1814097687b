import type { TextTree } from "../../text.ts";

export const tabs = {
  users: ["Utilisateurs", "Utilisateurs", "Utilisateurs"],
  roles: ["Rôles & permissions", "Rôles & permissions", "Rôles & permissions"],
  securityLog: ["Journal sécurité", "Journal sécurité", "Journal sécurité"],
  auditLogs: ["Audit logs", "Audit logs", "Audit logs"],
  activation: ["Activation", "Activation", "Activation"],
  devices: ["Appareils connectés", "Appareils connectés", "Appareils connectés"],
} as const satisfies TextTree;
