import type { TextTree } from "../../text.ts";

export const validation = {
  unavailable: ["Paramètres indisponibles.", "Paramètres indisponibles.", "Paramètres indisponibles."],
  companyRequired: ["Le nom entreprise / magasin est obligatoire.", "Le nom entreprise / magasin est obligatoire.", "Le nom entreprise / magasin est obligatoire."],
  unsupportedCurrency: ["Sélectionnez une devise supportée.", "Sélectionnez une devise supportée.", "Sélectionnez une devise supportée."],
  invalidEmail: ["Email reçu invalide.", "Email reçu invalide.", "Email reçu invalide."],
  invalidWebsite: ["Site web invalide.", "Site web invalide.", "Site web invalide."],
  unsupportedLanguage: ["Sélectionnez une langue supportée.", "Sélectionnez une langue supportée.", "Sélectionnez une langue supportée."],
  localLogo: ["Le logo reçu doit être un chemin local, un fichier file:// ou une image data: locale.", "Le logo reçu doit être un chemin local, un fichier file:// ou une image data: locale.", "Le logo reçu doit être un chemin local, un fichier file:// ou une image data: locale."],
  quickAmountRequired: ["Ajoutez au moins un montant rapide de paiement.", "Ajoutez au moins un montant rapide de paiement.", "Ajoutez au moins un montant rapide de paiement."],
  paymentMethodRequired: ["Gardez au moins une méthode visible dans l’interface de caisse.", "Gardez au moins une méthode visible dans l’interface de caisse.", "Gardez au moins une méthode visible dans l’interface de caisse."],
  quickAmountPositive: ["Le montant rapide doit être supérieur à 0.", "Le montant rapide doit être supérieur à 0.", "Le montant rapide doit être supérieur à 0."],
  quickAmountMaximum: ["Maximum 5 boutons de montant rapide.", "Maximum 5 boutons de montant rapide.", "Maximum 5 boutons de montant rapide."],
  quickAmountMinimum: ["Gardez au moins un bouton de montant rapide.", "Gardez au moins un bouton de montant rapide.", "Gardez au moins un bouton de montant rapide."],
  autoPrintRequiresSilent: ["L’impression automatique exige le mode d’impression silencieuse.", "L’impression automatique exige le mode d’impression silencieuse.", "L’impression automatique exige le mode d’impression silencieuse."],
  autoDrawerRequiresDriver: ["Sélectionnez un pilote de tiroir avant d’activer l’ouverture automatique.", "Sélectionnez un pilote de tiroir avant d’activer l’ouverture automatique.", "Sélectionnez un pilote de tiroir avant d’activer l’ouverture automatique."],
  drawerHostRequired: ["L’adresse réseau de l’imprimante ESC/POS est obligatoire.", "L’adresse réseau de l’imprimante ESC/POS est obligatoire.", "L’adresse réseau de l’imprimante ESC/POS est obligatoire."],
} as const satisfies TextTree;
