/*
 * Labels the opening and closing figures of a cash day, including expected and counted cash, as
 * French, English, Portuguese triples.
 */
import type { TextTree } from "../../text.ts";

export const cashDay = {
  opening: ["Ouverture", "Opening", "Abertura"],
  closing: ["Fermeture", "Closing", "Fecho"],
  initialBalance: ["Fond initial", "Opening float", "Fundo inicial"],
  expectedCash: ["Cash attendu", "Expected cash", "Dinheiro esperado"],
  countedCash: ["Cash réel", "Counted cash", "Dinheiro contado"],
  difference: ["Écart", "Difference", "Diferença"],
} as const satisfies TextTree;
