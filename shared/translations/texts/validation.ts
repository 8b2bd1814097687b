import type { TextTree } from "../text.ts";

export const validation = {
  required: ["{field} est obligatoire.", "{field} is required.", "{field} é obrigatório."],
  nonNegative: ["{field} ne peut pas être négatif.", "{field} cannot be negative.", "{field} não pode ser negativo."],
  invalidMoney: ["{field} doit être un montant valide.", "{field} must be a valid amount.", "{field} deve ser um valor válido."],
  nonNegativeInteger: ["{field} doit être un entier positif ou zéro.", "{field} must be a whole number, zero or more.", "{field} deve ser um número inteiro positivo ou zero."],
  invalid: ["{field} : cette valeur n’est pas valide.", "{field}: this value is not valid.", "{field}: este valor não é válido."],
  thisField: ["Ce champ", "This field", "Este campo"],
} as const satisfies TextTree;
