import type { TextTree } from "../../text.ts";

export const backup = {
  automaticTitle: ["Backup automatique", "Backup automatique", "Backup automatique"],
  automaticDescription: ["Préférence locale lue au démarrage pour créer un backup quotidien.", "Préférence locale lue au démarrage pour créer un backup quotidien.", "Préférence locale lue au démarrage pour créer un backup quotidien."],
  dailyTitle: ["Backup automatique quotidien", "Backup automatique quotidien", "Backup automatique quotidien"],
  dailyDescription: ["Crée un backup local si aucun backup automatique n’a été fait aujourd’hui.", "Crée un backup local si aucun backup automatique n’a été fait aujourd’hui.", "Crée un backup local si aucun backup automatique n’a été fait aujourd’hui."],
  separateActions: ["Actions avancées séparées", "Actions avancées séparées", "Actions avancées séparées"],
  separateActionsDescription: ["Les opérations de sauvegarde/restauration sont disponibles directement ci-dessous.", "Les opérations de sauvegarde/restauration sont disponibles directement ci-dessous.", "Les opérations de sauvegarde/restauration sont disponibles directement ci-dessous."],
} as const satisfies TextTree;
