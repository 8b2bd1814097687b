import type { TextTree } from "../text.ts";

export const validation = {
  required: ["{field} est obligatoire.", "{field} est obligatoire.", "{field} est obligatoire."],
  nonNegative: ["{field} ne peut pas être négatif.", "{field} ne peut pas être négatif.", "{field} ne peut pas être négatif."],
  invalidMoney: ["{field} doit être un montant valide.", "{field} doit être un montant valide.", "{field} doit être un montant valide."],
  nonNegativeInteger: ["{field} doit être un entier positif ou zéro.", "{field} doit être un entier positif ou zéro.", "{field} doit être un entier positif ou zéro."],
} as const satisfies TextTree;
