import type { TextTree } from "../../text.ts";

export const cashDay = {
  opening: ["Ouverture", "Ouverture", "Ouverture"],
  closing: ["Fermeture", "Fermeture", "Fermeture"],
  initialBalance: ["Fond initial", "Fond initial", "Fond initial"],
  expectedCash: ["Cash attendu", "Cash attendu", "Cash attendu"],
  countedCash: ["Cash réel", "Cash réel", "Cash réel"],
  difference: ["Écart", "Écart", "Écart"],
} as const satisfies TextTree;
