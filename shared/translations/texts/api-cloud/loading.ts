import type { TextTree } from "../../text.ts";

export const loading = {
  queue: ["Chargement de la file...", "Chargement de la file...", "Chargement de la file..."],
  inbox: ["Chargement de l’inbox...", "Chargement de l’inbox...", "Chargement de l’inbox..."],
  log: ["Chargement du journal...", "Chargement du journal...", "Chargement du journal..."],
} as const satisfies TextTree;
