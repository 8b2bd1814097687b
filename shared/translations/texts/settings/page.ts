import type { TextTree } from "../../text.ts";

export const page = {
  eyebrow: ["Configuration locale", "Configuration locale", "Configuration locale"],
  title: ["Paramètres", "Paramètres", "Paramètres"],
  description: ["Configurez les préférences locales de ce poste et les réglages visibles du POS.", "Configurez les préférences locales de ce poste et les réglages visibles du POS.", "Configurez les préférences locales de ce poste et les réglages visibles du POS."],
  readOnlyDescription: ["Vous avez la permission de consulter les paramètres, mais pas de les modifier.", "Vous avez la permission de consulter les paramètres, mais pas de les modifier.", "Vous avez la permission de consulter les paramètres, mais pas de les modifier."],
  tabsLabel: ["Sections paramètres", "Sections paramètres", "Sections paramètres"],
  currentSection: ["Section à jour", "Section à jour", "Section à jour"],
  changesQuestion: ["Quitter cette section sans enregistrer les modifications?", "Quitter cette section sans enregistrer les modifications?", "Quitter cette section sans enregistrer les modifications?"],
  loading: ["Chargement...", "Chargement...", "Chargement..."],
  saved: ["{section} sauvegardé.", "{section} sauvegardé.", "{section} sauvegardé."],
} as const satisfies TextTree;
