/*
 * Supplies the messages shown when the API Cloud lists or the local configuration have nothing to
 * display, in French, English and Portuguese order.
 */
import type { TextTree } from "../../text.ts";

/**
 * Each description tells the user what will fill the gap: outbox events need a synchronisable
 * module to be on, inbox events need another device to send some. The missingConfig pair differs,
 * because it asks for an action, reloading the page, and the text promises that this creates the
 * local settings.
 */
export const empty = {
  noEvent: ["Aucun événement.", "No events.", "Sem eventos."],
  noReceivedEvent: ["Aucun événement reçu.", "No received events.", "Nenhum evento recebido."],
  noLog: ["Aucun log.", "No log entries.", "Sem registos."],
  outboxDescription: ["Les événements apparaîtront ici quand un module synchronisable sera activé.", "Events will appear here once a module to synchronise is turned on.", "Os eventos aparecerão aqui quando for ativado um módulo a sincronizar."],
  inboxDescription: ["Les événements envoyés par un autre appareil apparaîtront ici après synchronisation.", "Events sent by another device will appear here after synchronisation.", "Os eventos enviados por outro dispositivo aparecerão aqui após a sincronização."],
  logDescription: ["Les actions API Cloud locales seront journalisées ici.", "Local Cloud API actions will be logged here.", "As ações locais da API Cloud serão registadas aqui."],
  missingConfigTitle: ["Configuration absente", "No settings found", "Configuração em falta"],
  missingConfigDescription: ["Rechargez la page pour initialiser la configuration locale.", "Reload the page to create the local settings.", "Recarregue a página para inicializar a configuração local."],
} as const satisfies TextTree;
