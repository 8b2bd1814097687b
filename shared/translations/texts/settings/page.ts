/*
 * Supplies the texts shared by the whole settings page: its heading, the read-only notice, the tab
 * label, the question about unsaved changes, and the loading and saved messages.
 */
import type { TextTree } from "../../text.ts";

/**
 * The {section} placeholder in saved takes a section's name. With the label "General" it gives
 * "General: saved." in English; the colon there and in Portuguese avoids having to make the
 * sentence agree with the name.
 */
export const page = {
  eyebrow: ["Configuration locale", "Local setup", "Configuração local"],
  title: ["Paramètres", "Settings", "Definições"],
  description: ["Configurez les préférences locales de ce poste et les réglages visibles du POS.", "Set the local preferences of this workstation and what the till shows.", "Configure as preferências locais deste posto e as opções visíveis da caixa."],
  readOnlyDescription: ["Vous avez la permission de consulter les paramètres, mais pas de les modifier.", "You have permission to see the settings, but not to change them.", "Tem permissão para consultar as definições, mas não para as alterar."],
  tabsLabel: ["Sections paramètres", "Settings sections", "Secções das definições"],
  currentSection: ["Section à jour", "Section up to date", "Tudo guardado"],
  changesQuestion: ["Quitter cette section sans enregistrer les modifications?", "Leave this section without saving the changes?", "Sair desta secção sem guardar as alterações?"],
  leave: ["Quitter sans enregistrer", "Leave without saving", "Sair sem guardar"],
  loading: ["Chargement...", "Loading...", "A carregar..."],
  saved: ["{section} sauvegardé.", "{section}: saved.", "{section}: alterações guardadas."],
} as const satisfies TextTree;
