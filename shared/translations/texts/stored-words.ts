// Words that the system itself stores in the shop's records, always in French. `translateStoredWords` shows them.
import type { TextTree } from "../text.ts";

/**
 * The French entry doubles as the wording found in saved records, so changing it leaves older rows
 * with a text that no longer equals it. Placeholders carry the variable part: "Vente {reference}"
 * with V-12 reads "Vente V-12" and becomes "Sale V-12". No space precedes {details}, so that value
 * brings its own separator. A text like "Annulation retour R-3: abîmé" can fit both
 * returnCancelled and returnCancelledBecause if {reference} may hold anything. The ADMIN, MANAGER
 * and CASHIER role texts share one English and one Portuguese form, so a translation cannot be
 * turned back into its French source.
 */
export const storedWords = {
  company: ["Ma boutique", "My shop", "A minha loja"],
  address: ["Adresse principale", "Main address", "Morada principal"],
  register: ["Caisse principale", "Main register", "Caixa principal"],
  trainingCompany: ["Boutique école", "Training shop", "Loja-escola"],
  trainingAddress: ["Aucune opération réelle", "No real transactions", "Nenhuma operação real"],
  trainingRegister: ["Caisse école", "Training register", "Caixa de formação"],
  thankYou: ["Merci de votre achat.", "Thank you for your purchase.", "Obrigado pela sua compra."],
  manualSupply: ["Approvisionnement manuel", "Manual stock entry", "Entrada de stock manual"],
  firstProductStock: ["Stock initial produit", "Opening stock of the product", "Stock inicial do produto"],
  firstVariantStock: ["Stock initial variante", "Opening stock of the variant", "Stock inicial da variante"],
  stockBaseline: ["Réconciliation initiale du registre de stock pour la synchronisation Cloud.", "Opening stock for the Cloud synchronisation.", "Stock inicial para a sincronização com a Cloud."],
  superAdmin: ["Accès complet au système", "Full access to the system", "Acesso total ao sistema"],
  admin: ["Rôle système ADMIN", "System role", "Função do sistema"],
  manager: ["Rôle système MANAGER", "System role", "Função do sistema"],
  cashier: ["Rôle système CASHIER", "System role", "Função do sistema"],
  drawerOpened: ["Ouverture automatique après la vente {reference}.", "Opened automatically after sale {reference}.", "Abertura automática após a venda {reference}."],
  sale: ["Vente {reference}", "Sale {reference}", "Venda {reference}"],
  saleCancelled: ["Annulation vente {reference}: {reason}", "Sale {reference} cancelled: {reason}", "Venda {reference} cancelada: {reason}"],
  purchaseReceived: ["Réception achat {reference}", "Purchase {reference} received", "Receção da compra {reference}"],
  returned: ["Retour {reference}", "Return {reference}", "Devolução {reference}"],
  returnCancelled: ["Annulation retour {reference}", "Return {reference} cancelled", "Devolução {reference} cancelada"],
  returnCancelledBecause: ["Annulation retour {reference}: {reason}", "Return {reference} cancelled: {reason}", "Devolução {reference} cancelada: {reason}"],
  creditSettledBy: ["Règlement crédit client ({method}){details}", "Customer credit payment ({method}){details}", "Pagamento de crédito do cliente ({method}){details}"],
  creditSettled: ["Règlement crédit client {reference}", "Credit payment by customer {reference}", "Pagamento de crédito do cliente {reference}"],
} as const satisfies TextTree;
