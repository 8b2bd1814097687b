/*
 * Supplies the wording of the advanced settings section. Much of it is signposting: it tells the
 * user that taxes, access and backups are managed in their own modules. The rest covers the export
 * of technical support logs, with one message for success and one for cancellation, and a note on
 * settings kept for compatibility. Each leaf is a French, English, Portuguese triple.
 */
import type { TextTree } from "../../text.ts";

/**
 * The three versions of a text need not match word for word: the French compatibilityDescription
 * names CompanySettings, while the English and Portuguese speak only of settings saved by earlier
 * versions. The supportLogsDescription text tells the user that private data is removed from the
 * exported file, so it has to be revised together with any change to what the export contains.
 */
export const advanced = {
  modulesTitle: ["Modules dédiés", "Separate modules", "Módulos próprios"],
  modulesDescription: ["Ces réglages existent dans le modèle, mais restent gérés ailleurs pour éviter les doublons métier.", "These settings are managed on other pages, so that nothing is set twice.", "Estas definições são geridas noutras páginas, para não existirem em dois lugares."],
  taxes: ["Taxes", "Taxes", "Impostos"],
  taxesDescription: ["Gérées par le module Taxes. Les champs fiscaux legacy ne sont pas exposés ici.", "Managed in the Taxes module. Old tax fields are not shown here.", "Geridos no módulo Impostos. Os campos fiscais antigos não são apresentados aqui."],
  access: ["Accès & sécurité", "Access & security", "Acessos e segurança"],
  accessDescription: ["Géré par le module Accès & sécurité.", "Managed in the Access & security module.", "Gerido no módulo Acessos e segurança."],
  backup: ["Backup / restauration", "Backup / restore", "Cópia de segurança / restauro"],
  backupDescription: ["Actions sensibles conservées dans le module Backup.", "Sensitive actions stay in the Backup module.", "As ações sensíveis mantêm-se no módulo Cópia de segurança."],
  supportLogs: ["Journaux de support technique", "Technical support logs", "Registos de suporte técnico"],
  supportLogsDescription: ["Exporte des journaux de diagnostic expurgés dans un fichier à transmettre au support.", "Exports diagnostic logs, with private data removed, to a file for support.", "Exporta registos de diagnóstico, sem dados sensíveis, para um ficheiro a enviar ao suporte."],
  supportLogsExported: ["Journaux techniques exportés.", "Technical logs exported.", "Registos técnicos exportados."],
  supportLogsCancelled: ["Export des journaux techniques annulé.", "Export of the technical logs cancelled.", "Exportação dos registos técnicos cancelada."],
  compatibility: ["Compatibilité", "Compatibility", "Compatibilidade"],
  compatibilityDescription: [
    "Le backend conserve la compatibilité avec les champs existants de CompanySettings, sans les exposer comme réglages actifs dans Paramètres.",
    "Settings saved by earlier versions are kept, but are no longer shown here.",
    "As definições guardadas por versões anteriores são mantidas, mas já não aparecem nas Definições.",
  ],
} as const satisfies TextTree;
