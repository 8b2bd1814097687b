/*
 * Words the security log's title and the notices shown when a permission is lacking, as French,
 * English, Portuguese tuples.
 */
import type { TextTree } from "../../text.ts";

/**
 * The name audit.read stays untranslated in the sentences because it is the permission's
 * identifier, which the user may pass on to an administrator. Renaming that permission means
 * editing six strings, three in each of the two log notices. The activation notice names no
 * identifier, so it does not depend on one.
 */
export const audit = {
  title: ["Journal sécurité", "Security log", "Registo de segurança"],
  permissionDescription: ["La permission audit.read est nécessaire pour consulter ce journal.", "You need the audit.read permission to see this log.", "É necessária a permissão audit.read para consultar este registo."],
  logsPermissionDescription: ["La permission audit.read est nécessaire pour consulter les audit logs.", "You need the audit.read permission to see the audit log.", "É necessária a permissão audit.read para consultar o registo de auditoria."],
  activationPermissionDescription: ["Une permission de code d’activation est nécessaire pour ouvrir cet onglet.", "You need an activation code permission to open this tab.", "É necessária uma permissão de códigos de ativação para abrir este separador."],
} as const satisfies TextTree;
