import type { TextTree } from "../../text.ts";

export const toasts = {
  saved: ["Configuration API Cloud enregistrée.", "Configuration API Cloud enregistrée.", "Configuration API Cloud enregistrée."],
  inboxCount: ["{message} Inbox : {count}.", "{message} Inbox : {count}.", "{message} Inbox : {count}."],
} as const satisfies TextTree;
