/*
 * Words the errors for fields of any form, in French, English and Portuguese in that order. Some
 * texts name the field through {field}, and `thisField` is a phrase that can fill that place when
 * there is no better name. Others speak of the entry itself and take only limits, a count or a
 * number.
 */
import type { TextTree } from "../text.ts";

/**
 * With "This field" as {field}, `required` reads "This field is required." Parameters go in
 * without any formatting, so {number} must arrive already written the way the person should type
 * it. The bounds of `percent`, 0 to 100 with two decimals, are part of the sentence and must be
 * edited by hand in all three languages if the check changes.
 */
export const validation = {
  required: ["{field} est obligatoire.", "{field} is required.", "{field}: preenchimento obrigatório."],
  nonNegative: ["{field} ne peut pas être négatif.", "{field} cannot be negative.", "{field} não pode ser negativo."],
  invalidMoney: ["{field} doit être un montant valide.", "{field} must be a valid amount.", "{field} deve ser um valor válido."],
  amountAtOnce: ["Au plus {count} à la fois.", "At most {count} at a time.", "No máximo {count} de cada vez."],
  nonNegativeInteger: ["{field} doit être un entier positif ou zéro.", "{field} must be a whole number, zero or more.", "{field} deve ser um número inteiro positivo ou zero."],
  wholeNumber: ["Saisissez un nombre entier, sans point ni virgule.", "Enter a whole number, without a point or a comma.", "Introduza um número inteiro, sem ponto nem vírgula."],
  wholeNumberBetween: ["Saisissez un nombre entier de {min} à {max}.", "Enter a whole number from {min} to {max}.", "Introduza um número inteiro de {min} a {max}."],
  range: ["Entier de {min} à {max}", "Whole, {min} to {max}", "Inteiro de {min} a {max}"],
  commaBeforeDecimals: ["La virgule sépare les décimales. Pour les milliers, écrivez {number}.", "The comma separates the decimals. For thousands, write {number}.", "A vírgula separa as casas decimais. Para os milhares, escreva {number}."],
  pointBeforeDecimals: ["Le point sépare les décimales. Pour les milliers, écrivez {number}.", "The point separates the decimals. For thousands, write {number}.", "O ponto separa as casas decimais. Para os milhares, escreva {number}."],
  percent: ["Saisissez un pourcentage entre 0 et 100, avec deux décimales au plus.", "Enter a percentage from 0 to 100, with at most two decimals.", "Introduza uma percentagem de 0 a 100, com duas casas decimais no máximo."],
  invalid: ["{field} : cette valeur n’est pas valide.", "{field}: this value is not valid.", "{field}: este valor não é válido."],
  thisField: ["Ce champ", "This field", "Este campo"],
} as const satisfies TextTree;
