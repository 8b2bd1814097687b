/*
 * Gives the waiting messages for the queue, the inbox and the log while their content loads.
 */
import type { TextTree } from "../../text.ts";

export const loading = {
  queue: ["Chargement de la file...", "Loading the queue...", "A carregar a fila..."],
  inbox: ["Chargement de l’inbox...", "Loading received events...", "A carregar as receções..."],
  log: ["Chargement du journal...", "Loading the log...", "A carregar o registo..."],
} as const satisfies TextTree;
