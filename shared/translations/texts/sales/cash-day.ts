import type { TextTree } from "../../text.ts";

export const cashDay = {
  opening: ["Ouverture", "Ouverture", "Ouverture"],
  closing: ["Fermeture", "Fermeture", "Fermeture"],
  initialBalance: ["sales.cashDay.initialBalance", "sales.cashDay.initialBalance", "sales.cashDay.initialBalance"],
  expectedCash: ["Cash attendu", "Cash attendu", "Cash attendu"],
  countedCash: ["Cash réel", "Cash réel", "Cash réel"],
  difference: ["sales.cashDay.difference", "sales.cashDay.difference", "sales.cashDay.difference"],
} as const satisfies TextTree;
