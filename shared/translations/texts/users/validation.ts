import type { TextTree } from "../../text.ts";

export const validation = {
  summary: ["Corrigez les champs indiqués avant d’enregistrer.", "Corrigez les champs indiqués avant d’enregistrer.", "Corrigez les champs indiqués avant d’enregistrer."],
  required: ["Ce champ est obligatoire.", "Ce champ est obligatoire.", "Ce champ est obligatoire."],
  tooLong: ["{max} caractères maximum.", "{max} caractères maximum.", "{max} caractères maximum."],
  passwordTooShort: ["Au moins {min} caractères.", "Au moins {min} caractères.", "Au moins {min} caractères."],
  invalidEmail: ["Saisissez une adresse email valide, par exemple nom@exemple.com.", "Saisissez une adresse email valide, par exemple nom@exemple.com.", "Saisissez une adresse email valide, par exemple nom@exemple.com."],
  invalidPin: ["Le PIN doit contenir uniquement {min} à {max} chiffres.", "Le PIN doit contenir uniquement {min} à {max} chiffres.", "Le PIN doit contenir uniquement {min} à {max} chiffres."],
  invalidTimeout: ["Saisissez un nombre entier entre {min} et {max} minutes.", "Saisissez un nombre entier entre {min} et {max} minutes.", "Saisissez un nombre entier entre {min} et {max} minutes."],
  invalidValue: ["La valeur saisie est invalide.", "La valeur saisie est invalide.", "La valeur saisie est invalide."],
  fields: {
    password: ["Mot de passe", "Mot de passe", "Mot de passe"],
    pin: ["PIN", "PIN", "PIN"],
    active: ["Statut", "Statut", "Statut"],
  },
  hints: {
    fullName: ["Obligatoire · {max} caractères maximum.", "Obligatoire · {max} caractères maximum.", "Obligatoire · {max} caractères maximum."],
    username: ["Obligatoire · {max} caractères maximum. L’identifiant doit être unique.", "Obligatoire · {max} caractères maximum. L’identifiant doit être unique.", "Obligatoire · {max} caractères maximum. L’identifiant doit être unique."],
    email: ["Facultatif · adresse email valide, {max} caractères maximum.", "Facultatif · adresse email valide, {max} caractères maximum.", "Facultatif · adresse email valide, {max} caractères maximum."],
    phone: ["Facultatif · {max} caractères maximum.", "Facultatif · {max} caractères maximum.", "Facultatif · {max} caractères maximum."],
    password: ["Facultatif · au moins {min} caractères si renseigné.", "Facultatif · au moins {min} caractères si renseigné.", "Facultatif · au moins {min} caractères si renseigné."],
    pin: ["Facultatif · {min} à {max} chiffres uniquement.", "Facultatif · {min} à {max} chiffres uniquement.", "Facultatif · {min} à {max} chiffres uniquement."],
    sessionIdleTimeout: ["Facultatif · nombre entier de {min} à {max} minutes. Vide : délai du magasin.", "Facultatif · nombre entier de {min} à {max} minutes. Vide : délai du magasin.", "Facultatif · nombre entier de {min} à {max} minutes. Vide : délai du magasin."],
    role: ["Détermine les permissions du compte. Sans rôle, aucun accès aux modules métier.", "Détermine les permissions du compte. Sans rôle, aucun accès aux modules métier.", "Détermine les permissions du compte. Sans rôle, aucun accès aux modules métier."],
  },
} as const satisfies TextTree;
