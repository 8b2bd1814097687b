/*
 * Checks that `translateMessage` cuts a joined French message into sentences, translates what it
 * knows and puts the parts together again with their numbers in place.
 */
import { expect, test } from "vitest";
import { translateMessage } from "./index.ts";

// In the last row the first sentence has no translation and stays French, while the second is
// still translated.
test.each([
  [
    "Synchronisation API Cloud terminée: 2 événement(s) envoyé(s). 3 événement(s) reçu(s), 1 appliqué(s).",
    "Cloud synchronisation completed: 2 event(s) sent. 3 event(s) received, 1 applied.",
  ],
  [
    "Le pull a échoué: Connexion API Cloud impossible. Vérifiez l’URL, le réseau ou le pare-feu.",
    "Receiving failed: The Cloud cannot be reached. Check the address, the network and the firewall.",
  ],
  [
    "Synchronisation incomplète: 2 événement(s) en échec, en conflit ou bloqué(s). Consultez les files de synchronisation.",
    "Synchronisation incomplete: 2 event(s) failed, in conflict or blocked. Look at the synchronisation queues.",
  ],
  [
    "Données de synchronisation invalides: rows.0 (invalid_type).",
    "The synchronisation data is not valid: rows.0 (invalid_type).",
  ],
  ["Snapshot d’activation Cloud publié: 3076 élément(s).", "Sent to the Cloud for new tills: 3076 item(s)."],
  [
    "Événement inconnu. Module désactivé sur ce poste.",
    "Événement inconnu. This module is turned off on this workstation.",
  ],
])("%s", (french, english) => {
  expect(translateMessage("en", french)).toBe(english);
  // French is cut and joined as well, so this catches a space or sentence lost on the way.
  expect(translateMessage("fr", french)).toBe(french);
});
