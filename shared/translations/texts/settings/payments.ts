/*
 * Supplies the wording for two blocks of the payment settings: the quick amount buttons and the
 * order of the payment methods on the till. Each leaf is a French, English, Portuguese triple, and
 * blocksHint tells the user that each block is saved separately.
 */
import type { TextTree } from "../../text.ts";

/**
 * The limit of 5 amounts, each above 0, is written into all three versions of quickDescription, so
 * a change of that rule means editing each of them. The loyaltyPermission and creditPermission
 * texts start in lower case because they are fragments and not full sentences. With method "Card",
 * orderAria reads "Position of Card".
 */
export const payments = {
  quickTitle: ["Montants rapides", "Quick amounts", "Valores rápidos"],
  quickDescription: ["Boutons d’encaissement visibles dans la caisse. Maximum 5 montants positifs.", "Payment buttons shown on the till. At most 5 amounts, each above 0.", "Botões de recebimento visíveis na caixa. Máximo de 5 valores positivos."],
  edit: ["Modifier", "Edit", "Editar"],
  remove: ["Supprimer", "Delete", "Eliminar"],
  newButton: ["Nouveau bouton", "New button", "Novo botão"],
  editButton: ["Modifier bouton", "Edit button", "Editar botão"],
  amountPlaceholder: ["Ex : 20", "E.g. 20", "Ex.: 20"],
  addButton: ["Ajouter bouton", "Add button", "Adicionar botão"],
  methodsTitle: ["Méthodes visibles dans l’interface de caisse", "Methods shown on the till", "Métodos visíveis na caixa"],
  methodsDescription: ["Ordre d’affichage côté UI. Les permissions crédit/fidélité restent contrôlées par le backend.", "Order on the screen. The credit and loyalty permissions are still checked.", "Ordem pela qual aparecem na caixa. As permissões de crédito e fidelização continuam a aplicar-se."],
  loyaltyPermission: ["soumis aux permissions fidélité", "needs the loyalty permissions", "sujeito às permissões de fidelização"],
  creditPermission: ["soumis aux permissions crédit", "needs the credit permissions", "sujeito às permissões de crédito"],
  orderAria: ["Ordre de {method}", "Position of {method}", "Ordem de {method}"],
  saveBlock: ["Enregistrer ce bloc", "Save this block", "Guardar este bloco"],
  blocksHint: ["Enregistrez chaque bloc séparément. Les autres modifications restent en attente.", "Save each block on its own. Other changes stay pending.", "Guarde cada bloco separadamente. As outras alterações ficam pendentes."],
} as const satisfies TextTree;
