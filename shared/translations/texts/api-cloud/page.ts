/*
 * Provides the heading texts of the API Cloud page and the label of its way back to the settings,
 * in French, English and Portuguese order.
 */
import type { TextTree } from "../../text.ts";

export const page = {
  eyebrow: ["Synchronisation", "Synchronisation", "Sincronização"],
  title: ["API Cloud", "Cloud API", "API Cloud"],
  description: ["Connexion de ce poste au Cloud, données synchronisées et suivi des échanges.", "This workstation’s Cloud connection, synchronised data and exchanges.", "Ligação deste posto à Cloud, dados sincronizados e acompanhamento das trocas de dados."],
  backToSettings: ["Retour aux paramètres", "Back to settings", "Voltar às definições"],
} as const satisfies TextTree;
