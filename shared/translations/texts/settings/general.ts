/*
 * Supplies the wording of the general settings: the shop's identity, the display language and a
 * notice about changing the currency. Each leaf is a French, English, Portuguese triple. The
 * currency notice only warns; the texts of the confirmation step live in currency.ts.
 */
import type { TextTree } from "../../text.ts";

/**
 * The language messages separate what is on screen from what is stored: languagePending is for a
 * choice already shown but not yet saved, and languageApplied is for an active language that is
 * saved. The currencyNoticeTitle wording equals currency.sensitive, and both places say that old
 * sales are not recalculated, so the two should be changed together.
 */
export const general = {
  identityTitle: ["Identité magasin", "Shop identity", "Identidade da loja"],
  identityDescription: ["Informations visibles pour l'équipe et reprises sur les reçus.", "Information your team sees and that is printed on receipts.", "Informações visíveis para a equipa e incluídas nos recibos."],
  company: ["Entreprise / magasin", "Company / shop", "Empresa / loja"],
  phone: ["Téléphone", "Phone", "Telefone"],
  receiptEmail: ["Email reçu", "Receipt email", "Email do recibo"],
  website: ["Site web", "Website", "Site"],
  taxIdentifier: ["Numéro fiscal / taxe", "Tax number", "Número fiscal"],
  currency: ["Devise", "Currency", "Moeda"],
  address: ["Adresse", "Address", "Morada"],
  languageTitle: ["Langue", "Language", "Idioma"],
  languageDescription: ["Choisissez la langue d'affichage de Orvela POS.", "Choose the display language of Orvela POS.", "Escolha o idioma de apresentação do Orvela POS."],
  languageField: ["Langue de l'interface", "Interface language", "Idioma da interface"],
  currentLanguage: ["Langue actuelle", "Current language", "Idioma atual"],
  saveLanguage: ["Enregistrer la langue", "Save language", "Guardar o idioma"],
  languageApplied: ["Langue active enregistrée.", "The active language is saved.", "Idioma ativo guardado."],
  languagePending: ["Choix appliqué à l'écran, non enregistré.", "Shown on screen, not saved yet.", "Escolha aplicada no ecrã, não guardada."],
  languageSaved: ["Langue sauvegardée.", "Language saved.", "Idioma guardado."],
  currencyNoticeTitle: ["Devise sensible", "Sensitive setting", "Alteração sensível"],
  currencyNoticeDescription: [
    "Changer la devise peut rendre l'historique moins lisible. Les anciennes ventes ne sont pas recalculées.",
    "Changing the currency can make the history harder to read. Old sales are not recalculated.",
    "Alterar a moeda pode tornar o histórico menos legível. As vendas antigas não são recalculadas.",
  ],
} as const satisfies TextTree;
