/*
 * Tells a person what a field of the user form accepts and what is wrong with an entry. The top
 * level holds the error messages, `fields` the names of some fields, and `hints` the rule of a
 * field as shown before any mistake. Limits are not written into the texts: they come in through
 * {min} and {max}, so the code that checks a value and the text that explains it can share one
 * number.
 */
import type { TextTree } from "../../text.ts";

/**
 * The three versions of an entry must use the same placeholders, each at most once, or the test of
 * the texts fails. With min 4 and max 6, for example, `invalidPin` reads "The PIN must be 4 to 6
 * digits only." A limit that the caller leaves out stays visible as {min} or {max}. An error and
 * its hint state the same rule in two places, such as `invalidPin` and `hints.pin`, so a changed
 * rule needs both edited.
 */
export const validation = {
  summary: ["Corrigez les champs indiqués avant d’enregistrer.", "Correct the fields marked before you save.", "Corrija os campos indicados antes de guardar."],
  required: ["Ce champ est obligatoire.", "This field is required.", "Este campo é obrigatório."],
  tooLong: ["{max} caractères maximum.", "{max} characters at most.", "No máximo {max} caracteres."],
  passwordTooShort: ["Au moins {min} caractères.", "At least {min} characters.", "Pelo menos {min} caracteres."],
  invalidEmail: ["Saisissez une adresse email valide, par exemple nom@exemple.com.", "Enter a valid email address, for example name@example.com.", "Introduza um endereço de email válido, por exemplo nome@exemplo.com."],
  invalidPin: ["Le PIN doit contenir uniquement {min} à {max} chiffres.", "The PIN must be {min} to {max} digits only.", "O PIN deve ter apenas {min} a {max} dígitos."],
  invalidTimeout: ["Saisissez un nombre entier entre {min} et {max} minutes.", "Enter a whole number from {min} to {max} minutes.", "Introduza um número inteiro entre {min} e {max} minutos."],
  invalidValue: ["La valeur saisie est invalide.", "This value is not valid.", "O valor introduzido é inválido."],
  fields: {
    password: ["Mot de passe", "Password", "Palavra-passe"],
    pin: ["PIN", "PIN", "PIN"],
    active: ["Statut", "Status", "Estado"],
  },
  hints: {
    fullName: ["Obligatoire · {max} caractères maximum.", "Required · {max} characters at most.", "Obrigatório · no máximo {max} caracteres."],
    username: ["Obligatoire · {max} caractères maximum. L’identifiant doit être unique.", "Required · {max} characters at most. Each username must be unique.", "Obrigatório · no máximo {max} caracteres. O nome de utilizador deve ser único."],
    email: ["Facultatif · adresse email valide, {max} caractères maximum.", "Optional · valid email address, {max} characters at most.", "Opcional · endereço de email válido, no máximo {max} caracteres."],
    phone: ["Facultatif · {max} caractères maximum.", "Optional · {max} characters at most.", "Opcional · no máximo {max} caracteres."],
    password: ["Facultatif · au moins {min} caractères si renseigné.", "Optional · at least {min} characters if you set one.", "Opcional · pelo menos {min} caracteres, se preencher."],
    pin: ["Facultatif · {min} à {max} chiffres uniquement.", "Optional · {min} to {max} digits only.", "Opcional · apenas {min} a {max} dígitos."],
    sessionIdleTimeout: ["Facultatif · nombre entier de {min} à {max} minutes. Vide : délai du magasin.", "Optional · whole number from {min} to {max} minutes. Empty: the shop’s delay.", "Opcional · número inteiro de {min} a {max} minutos. Vazio: tempo da loja."],
    role: ["Détermine les permissions du compte. Sans rôle, aucun accès aux modules métier.", "Decides what the account may do. Without a role, it cannot open any module of the shop.", "Determina as permissões da conta. Sem função, não há acesso aos módulos da loja."],
  },
} as const satisfies TextTree;
