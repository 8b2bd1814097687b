import type { TextTree } from "../../text.ts";

export const empty = {
  noEvent: ["Aucun événement.", "Aucun événement.", "Aucun événement."],
  noReceivedEvent: ["Aucun événement reçu.", "Aucun événement reçu.", "Aucun événement reçu."],
  noLog: ["Aucun log.", "Aucun log.", "Aucun log."],
  outboxDescription: ["Les événements apparaîtront ici quand un module synchronisable sera activé.", "Les événements apparaîtront ici quand un module synchronisable sera activé.", "Les événements apparaîtront ici quand un module synchronisable sera activé."],
  inboxDescription: ["Les événements envoyés par un autre appareil apparaîtront ici après synchronisation.", "Les événements envoyés par un autre appareil apparaîtront ici après synchronisation.", "Les événements envoyés par un autre appareil apparaîtront ici après synchronisation."],
  logDescription: ["Les actions API Cloud locales seront journalisées ici.", "Les actions API Cloud locales seront journalisées ici.", "Les actions API Cloud locales seront journalisées ici."],
  missingConfigTitle: ["Configuration absente", "Configuration absente", "Configuration absente"],
  missingConfigDescription: ["Rechargez la page pour initialiser la configuration locale.", "Rechargez la page pour initialiser la configuration locale.", "Rechargez la page pour initialiser la configuration locale."],
} as const satisfies TextTree;
