import type { TextTree } from "../../text.ts";

export const audit = {
  title: ["Journal sécurité", "Journal sécurité", "Journal sécurité"],
  permissionDescription: ["La permission audit.read est nécessaire pour consulter ce journal.", "La permission audit.read est nécessaire pour consulter ce journal.", "La permission audit.read est nécessaire pour consulter ce journal."],
  logsPermissionDescription: ["La permission audit.read est nécessaire pour consulter les audit logs.", "La permission audit.read est nécessaire pour consulter les audit logs.", "La permission audit.read est nécessaire pour consulter les audit logs."],
  activationPermissionDescription: ["Une permission de code d’activation est nécessaire pour ouvrir cet onglet.", "Une permission de code d’activation est nécessaire pour ouvrir cet onglet.", "Une permission de code d’activation est nécessaire pour ouvrir cet onglet."],
} as const satisfies TextTree;
