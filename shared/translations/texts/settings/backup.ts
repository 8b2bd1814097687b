/*
 * Supplies the French, English and Portuguese wording for the automatic backup preference and for
 * the separate backup and restore actions.
 */
import type { TextTree } from "../../text.ts";

/**
 * The wording describes a preference read at start-up and a backup made only if no automatic one
 * exists for today, so by this text a manual backup does not count. The separateActionsDescription
 * text says the actions are just below, which ties it to the page layout.
 */
export const backup = {
  automaticTitle: ["Backup automatique", "Automatic backup", "Cópia de segurança automática"],
  automaticDescription: ["Préférence locale lue au démarrage pour créer un backup quotidien.", "Local preference, read at start-up, to make a daily backup.", "Preferência local lida no arranque para criar uma cópia de segurança diária."],
  dailyTitle: ["Backup automatique quotidien", "Daily automatic backup", "Cópia de segurança automática diária"],
  dailyDescription: ["Crée un backup local si aucun backup automatique n’a été fait aujourd’hui.", "Makes a local backup if no automatic backup has been made today.", "Cria uma cópia local se ainda não houve nenhuma cópia automática hoje."],
  separateActions: ["Actions avancées séparées", "Separate advanced actions", "Ações avançadas separadas"],
  separateActionsDescription: ["Les opérations de sauvegarde/restauration sont disponibles directement ci-dessous.", "Backing up and restoring are available just below.", "As operações de cópia e restauro estão disponíveis diretamente abaixo."],
} as const satisfies TextTree;
