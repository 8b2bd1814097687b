/*
 * Combines the till's own labels and messages with the smaller trees of the sales area, such as
 * cash day, payment methods and history. The till's texts sit directly on the object, while each
 * imported tree becomes a nested branch under its own name, as in sales.saleStatus.PAID. Texts
 * with names in braces are templates whose values must be filled in before display. The French,
 * English, Portuguese order holds for the leaves written here.
 */
import type { TextTree } from "../../text.ts";
import { cashDay } from "./cash-day.ts";
import { detail } from "./detail.ts";
import { history } from "./history.ts";
import { paymentMethods } from "./payment-methods.ts";
import { posUi } from "./pos-ui.ts";
import { returnStatus } from "./return-status.ts";
import { saleStatus } from "./sale-status.ts";

/**
 * A placeholder name must be spelled alike in the three languages, or one of them would be left
 * unfilled. With count 5, stockLimitReached reads "No more in stock (5)". In removePaymentTitle no
 * space separates {amount} from {details}, so a non-empty details value has to bring its own
 * separator. Keys that look like duplicates can differ in one language: change and changeDue are
 * both "Change" in English but "Monnaie" and "À rendre" in French.
 */
export const sales = {
  pos: ["Caisse", "Till", "Caixa"],
  sessionActive: ["SESSION ACTIVE", "SESSION OPEN", "SESSÃO ATIVA"],
  sessionRequired: ["SESSION REQUISE", "SESSION NEEDED", "SESSÃO NECESSÁRIA"],
  cashier: ["Caissier", "Cashier", "Operador"],
  register: ["Caisse", "Register", "Caixa"],
  opening: ["Ouverture", "Opening", "Abertura"],
  openingBalance: ["Solde ouverture", "Opening balance", "Saldo de abertura"],
  scanPlaceholder: ["Scanner un code-barres, SKU ou rechercher un produit", "Scan a barcode or SKU, or search for a product", "Leia um código de barras ou SKU, ou pesquise um produto"],
  cart: ["Panier", "Cart", "Carrinho"],
  total: ["Total", "Total", "Total"],
  subtotal: ["Sous-total", "Subtotal", "Subtotal"],
  taxes: ["Taxes", "Taxes", "Impostos"],
  discount: ["Remise", "Discount", "Desconto"],
  customer: ["Client", "Customer", "Cliente"],
  product: ["Produit", "Product", "Produto"],
  quantity: ["Quantité", "Quantity", "Quantidade"],
  price: ["Prix", "Price", "Preço"],
  payment: ["Paiement", "Payment", "Pagamento"],
  payments: ["Paiements", "Payments", "Pagamentos"],
  remaining: ["Restant", "Amount due", "Em dívida"],
  change: ["Monnaie", "Change", "Troco"],
  changeDue: ["À rendre", "Change", "Troco"],
  received: ["Reçu", "Received", "Recebido"],
  pay: ["Payer", "Pay", "Pagar"],
  paymentInProgress: ["Paiement...", "Paying...", "Pagamento..."],
  validating: ["Validation en cours", "Confirming", "A confirmar"],
  counterCustomer: ["Client comptoir", "Walk-in customer", "Cliente de balcão"],
  user: ["Utilisateur", "User", "Utilizador"],
  refreshed: ["Caisse rafraîchie.", "Till refreshed.", "Caixa atualizada."],
  paymentRequired: ["Sélectionnez un mode de paiement avant d’ajouter un paiement.", "Choose a payment method before you add a payment.", "Selecione um método de pagamento antes de adicionar um pagamento."],
  removePaymentTitle: ["Confirmer le retrait de {method} {amount}{details}", "Remove {method} {amount}{details}", "Remover {method} {amount}{details}"],
  paidWith: ["Payé par {method}", "Paid by {method}", "Pago por {method}"],
  removePaymentQuestion: ["Retirer ce paiement ?", "Remove this payment?", "Remover este pagamento?"],
  productCatalog: ["Cartes produits", "Product cards", "Grelha de produtos"],
  touchCatalog: ["Catalogue tactile", "Touch catalogue", "Catálogo tátil"],
  productCatalogSearch: ["Rechercher dans les cartes produits", "Search the product cards", "Pesquisar na grelha de produtos"],
  all: ["Tous", "All", "Todos"],
  noVisibleProducts: ["Aucun produit visible", "No products to show", "Nenhum produto visível"],
  noVisibleProductsDescription: ["Changez de catégorie ou recherchez un autre terme.", "Change the category or search for something else.", "Mude de categoria ou pesquise outro termo."],
  inStock: ["{count} en stock", "{count} in stock", "{count} em stock"],
  stockLimitReached: ["Stock disponible atteint ({count})", "No more in stock ({count})", "Limite do stock atingido ({count})"],
  cashDay,
  paymentMethods,
  posUi,
  saleStatus,
  returnStatus,
  history,
  detail,
} as const satisfies TextTree;
