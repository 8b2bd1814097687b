import type { TextTree } from "../../text.ts";
import { cashDay } from "./cash-day.ts";
import { detail } from "./detail.ts";
import { history } from "./history.ts";
import { paymentMethods } from "./payment-methods.ts";
import { posUi } from "./pos-ui.ts";
import { returnStatus } from "./return-status.ts";
import { saleStatus } from "./sale-status.ts";

export const sales = {
  pos: ["Caisse", "Caisse", "Caisse"],
  sessionActive: ["SESSION ACTIVE", "SESSION ACTIVE", "SESSION ACTIVE"],
  sessionRequired: ["SESSION REQUISE", "SESSION REQUISE", "SESSION REQUISE"],
  cashier: ["Caissier", "Caissier", "Caissier"],
  register: ["Caisse", "Caisse", "Caisse"],
  opening: ["Ouverture", "Ouverture", "Ouverture"],
  openingBalance: ["Solde ouverture", "Solde ouverture", "Solde ouverture"],
  scanPlaceholder: ["Scanner un code-barres, SKU ou rechercher un produit", "Scanner un code-barres, SKU ou rechercher un produit", "Scanner un code-barres, SKU ou rechercher un produit"],
  cart: ["Panier", "Panier", "Panier"],
  total: ["Total", "Total", "Total"],
  subtotal: ["Sous-total", "Sous-total", "Sous-total"],
  taxes: ["Taxes", "Taxes", "Taxes"],
  discount: ["Remise", "Remise", "Remise"],
  customer: ["Client", "Client", "Client"],
  product: ["Produit", "Produit", "Produit"],
  quantity: ["Quantité", "Quantité", "Quantité"],
  price: ["Prix", "Prix", "Prix"],
  payment: ["Paiement", "Paiement", "Paiement"],
  payments: ["Paiements", "Paiements", "Paiements"],
  remaining: ["Restant", "Restant", "Restant"],
  change: ["Monnaie", "Monnaie", "Monnaie"],
  changeDue: ["À rendre", "À rendre", "À rendre"],
  received: ["Reçu", "Reçu", "Reçu"],
  pay: ["Payer", "Pay", "Pagar"],
  paymentInProgress: ["Paiement...", "Paiement...", "Paiement..."],
  validating: ["Validation en cours", "Validation en cours", "Validation en cours"],
  counterCustomer: ["Client comptoir", "Client comptoir", "Client comptoir"],
  user: ["Utilisateur", "Utilisateur", "Utilisateur"],
  refreshed: ["Caisse rafraîchie.", "Caisse rafraîchie.", "Caisse rafraîchie."],
  paymentRequired: ["Sélectionnez un mode de paiement avant d’ajouter un paiement.", "Sélectionnez un mode de paiement avant d’ajouter un paiement.", "Sélectionnez un mode de paiement avant d’ajouter un paiement."],
  removePaymentTitle: ["Confirmer le retrait de {method} {amount}{details}", "Confirmer le retrait de {method} {amount}{details}", "Confirmer le retrait de {method} {amount}{details}"],
  paidWith: ["Payé par {method}", "Payé par {method}", "Payé par {method}"],
  removePaymentQuestion: ["Retirer ce paiement ?", "Retirer ce paiement ?", "Retirer ce paiement ?"],
  productCatalog: ["Cartes produits", "Cartes produits", "Cartes produits"],
  touchCatalog: ["Catalogue tactile", "Catalogue tactile", "Catalogue tactile"],
  productCatalogSearch: ["Rechercher dans les cartes produits", "Rechercher dans les cartes produits", "Rechercher dans les cartes produits"],
  all: ["Tous", "Tous", "Tous"],
  noVisibleProducts: ["Aucun produit visible", "Aucun produit visible", "Aucun produit visible"],
  noVisibleProductsDescription: ["Changez de catégorie ou recherchez un autre terme.", "Changez de catégorie ou recherchez un autre terme.", "Changez de catégorie ou recherchez un autre terme."],
  inStock: ["{count} en stock", "{count} en stock", "{count} en stock"],
  stockLimitReached: ["Stock disponible atteint ({count})", "Stock disponible atteint ({count})", "Stock disponible atteint ({count})"],
  cashDay,
  paymentMethods,
  posUi,
  saleStatus,
  returnStatus,
  history,
  detail,
} as const satisfies TextTree;
