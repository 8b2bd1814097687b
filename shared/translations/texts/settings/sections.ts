import type { TextTree } from "../../text.ts";

export const sections = {
  general: {
    label: ["Général", "Général", "Général"],
    title: ["Informations générales", "Informations générales", "Informations générales"],
    description: ["settings.sections.general.description", "settings.sections.general.description", "settings.sections.general.description"],
  },
  receipt: {
    label: ["Reçu", "Reçu", "Reçu"],
    title: ["Reçu client", "Reçu client", "Reçu client"],
    description: ["settings.sections.receipt.description", "settings.sections.receipt.description", "settings.sections.receipt.description"],
  },
  print: {
    label: ["Périphériques", "Périphériques", "Périphériques"],
    title: ["Périphériques locaux", "Périphériques locaux", "Périphériques locaux"],
    description: ["settings.sections.print.description", "settings.sections.print.description", "settings.sections.print.description"],
  },
  pos: {
    label: ["Caisse / POS", "Caisse / POS", "Caisse / POS"],
    title: ["Caisse / POS", "Caisse / POS", "Caisse / POS"],
    description: ["settings.sections.pos.description", "settings.sections.pos.description", "settings.sections.pos.description"],
  },
  payments: {
    label: ["Paiements", "Paiements", "Paiements"],
    title: ["Paiements", "Paiements", "Paiements"],
    description: ["settings.sections.payments.description", "settings.sections.payments.description", "settings.sections.payments.description"],
  },
  interface: {
    label: ["Interface", "Interface", "Interface"],
    title: ["Interface locale", "Interface locale", "Interface locale"],
    description: ["settings.sections.interface.description", "settings.sections.interface.description", "settings.sections.interface.description"],
  },
  backup: {
    label: ["Sauvegarde", "Sauvegarde", "Sauvegarde"],
    title: ["Sauvegarde", "Sauvegarde", "Sauvegarde"],
    description: ["settings.sections.backup.description", "settings.sections.backup.description", "settings.sections.backup.description"],
  },
  apiCloud: {
    label: ["API Cloud", "API Cloud", "API Cloud"],
    title: ["API Cloud", "API Cloud", "API Cloud"],
    description: ["settings.sections.apiCloud.description", "settings.sections.apiCloud.description", "settings.sections.apiCloud.description"],
  },
  updates: {
    label: ["Mises à jour", "Mises à jour", "Mises à jour"],
    title: ["Mises à jour", "Mises à jour", "Mises à jour"],
    description: ["Vérification et installation des nouvelles versions Orvela POS.", "Vérification et installation des nouvelles versions Orvela POS.", "Vérification et installation des nouvelles versions Orvela POS."],
  },
  advanced: {
    label: ["Avancé", "Avancé", "Avancé"],
    title: ["Avancé", "Avancé", "Avancé"],
    description: ["settings.sections.advanced.description", "settings.sections.advanced.description", "settings.sections.advanced.description"],
  },
} as const satisfies TextTree;
