/*
 * Holds the short notices shown after saving settings or receiving events.
 */
import type { TextTree } from "../../text.ts";

/**
 * {message} needs its own full stop: "Done." with count 3 gives "Done. Received: 3."
 */
export const toasts = {
  saved: ["Configuration API Cloud enregistrée.", "Cloud API settings saved.", "Configuração da API Cloud guardada."],
  inboxCount: ["{message} Inbox : {count}.", "{message} Received: {count}.", "{message} Recebidos: {count}."],
} as const satisfies TextTree;
