import type { TextTree } from "../../text.ts";

export const general = {
  identityTitle: ["Identité magasin", "Identité magasin", "Identité magasin"],
  identityDescription: ["Informations visibles pour l'équipe et reprises sur les reçus.", "Informations visibles pour l'équipe et reprises sur les reçus.", "Informations visibles pour l'équipe et reprises sur les reçus."],
  company: ["Entreprise / magasin", "Entreprise / magasin", "Entreprise / magasin"],
  phone: ["Téléphone", "Téléphone", "Téléphone"],
  receiptEmail: ["Email reçu", "Email reçu", "Email reçu"],
  website: ["Site web", "Site web", "Site web"],
  taxIdentifier: ["Numéro fiscal / taxe", "Numéro fiscal / taxe", "Numéro fiscal / taxe"],
  currency: ["Devise", "Devise", "Devise"],
  address: ["Adresse", "Adresse", "Adresse"],
  languageTitle: ["Langue", "Langue", "Langue"],
  languageDescription: ["Choisissez la langue d'affichage de Orvela POS.", "Choisissez la langue d'affichage de Orvela POS.", "Choisissez la langue d'affichage de Orvela POS."],
  languageField: ["Langue de l'interface", "Langue de l'interface", "Langue de l'interface"],
  currentLanguage: ["Langue actuelle", "Langue actuelle", "Langue actuelle"],
  saveLanguage: ["Enregistrer la langue", "Enregistrer la langue", "Enregistrer la langue"],
  languageApplied: ["Langue active enregistrée.", "Langue active enregistrée.", "Langue active enregistrée."],
  languagePending: ["Choix appliqué à l'écran, non enregistré.", "Choix appliqué à l'écran, non enregistré.", "Choix appliqué à l'écran, non enregistré."],
  languageSaved: ["Langue sauvegardée.", "Langue sauvegardée.", "Langue sauvegardée."],
  currencyNoticeTitle: ["Devise sensible", "Devise sensible", "Devise sensible"],
  currencyNoticeDescription: [
    "Changer la devise peut rendre l'historique moins lisible. Les anciennes ventes ne sont pas recalculées.",
    "Changer la devise peut rendre l'historique moins lisible. Les anciennes ventes ne sont pas recalculées.",
    "Changer la devise peut rendre l'historique moins lisible. Les anciennes ventes ne sont pas recalculées.",
  ],
} as const satisfies TextTree;
