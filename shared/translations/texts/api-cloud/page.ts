import type { TextTree } from "../../text.ts";

export const page = {
  eyebrow: ["Synchronisation", "Synchronisation", "Synchronisation"],
  title: ["API Cloud", "API Cloud", "API Cloud"],
  description: ["Connexion de ce poste au Cloud, données synchronisées et suivi des échanges.", "Connexion de ce poste au Cloud, données synchronisées et suivi des échanges.", "Connexion de ce poste au Cloud, données synchronisées et suivi des échanges."],
  backToSettings: ["Retour aux paramètres", "Retour aux paramètres", "Retour aux paramètres"],
} as const satisfies TextTree;
