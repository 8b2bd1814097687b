import type { TextTree } from "../../text.ts";

export const advanced = {
  modulesTitle: ["Modules dédiés", "Modules dédiés", "Modules dédiés"],
  modulesDescription: [
    "Ces réglages existent dans le modèle, mais restent gérés ailleurs pour éviter les doublons métier.",
    "Ces réglages existent dans le modèle, mais restent gérés ailleurs pour éviter les doublons métier.",
    "Ces réglages existent dans le modèle, mais restent gérés ailleurs pour éviter les doublons métier.",
  ],
  taxes: ["Taxes", "Taxes", "Taxes"],
  taxesDescription: ["Gérées par le module Taxes. Les champs fiscaux legacy ne sont pas exposés ici.", "Gérées par le module Taxes. Les champs fiscaux legacy ne sont pas exposés ici.", "Gérées par le module Taxes. Les champs fiscaux legacy ne sont pas exposés ici."],
  access: ["Accès & sécurité", "Accès & sécurité", "Accès & sécurité"],
  accessDescription: ["Géré par le module Accès & sécurité.", "Géré par le module Accès & sécurité.", "Géré par le module Accès & sécurité."],
  backup: ["Backup / restauration", "Backup / restauration", "Backup / restauration"],
  backupDescription: ["Actions sensibles conservées dans le module Backup.", "Actions sensibles conservées dans le module Backup.", "Actions sensibles conservées dans le module Backup."],
  supportLogs: ["Journaux de support technique", "Journaux de support technique", "Journaux de support technique"],
  supportLogsDescription: ["Exporte des journaux de diagnostic expurgés dans un fichier à transmettre au support.", "Exporte des journaux de diagnostic expurgés dans un fichier à transmettre au support.", "Exporte des journaux de diagnostic expurgés dans un fichier à transmettre au support."],
  supportLogsExported: ["Journaux techniques exportés.", "Journaux techniques exportés.", "Journaux techniques exportés."],
  supportLogsCancelled: ["Export des journaux techniques annulé.", "Export des journaux techniques annulé.", "Export des journaux techniques annulé."],
  compatibility: ["Compatibilité", "Compatibilité", "Compatibilité"],
  compatibilityDescription: [
    "Le backend conserve la compatibilité avec les champs existants de CompanySettings, sans les exposer comme réglages actifs dans Paramètres.",
    "Le backend conserve la compatibilité avec les champs existants de CompanySettings, sans les exposer comme réglages actifs dans Paramètres.",
    "Le backend conserve la compatibilité avec les champs existants de CompanySettings, sans les exposer comme réglages actifs dans Paramètres.",
  ],
} as const satisfies TextTree;
