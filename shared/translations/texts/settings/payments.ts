import type { TextTree } from "../../text.ts";

export const payments = {
  quickTitle: ["Montants rapides", "Montants rapides", "Montants rapides"],
  quickDescription: ["Boutons d’encaissement visibles dans la caisse. Maximum 5 montants positifs.", "Boutons d’encaissement visibles dans la caisse. Maximum 5 montants positifs.", "Boutons d’encaissement visibles dans la caisse. Maximum 5 montants positifs."],
  edit: ["Modifier", "Modifier", "Modifier"],
  remove: ["Supprimer", "Supprimer", "Supprimer"],
  newButton: ["Nouveau bouton", "Nouveau bouton", "Nouveau bouton"],
  editButton: ["Modifier bouton", "Modifier bouton", "Modifier bouton"],
  amountPlaceholder: ["Ex : 20", "Ex : 20", "Ex : 20"],
  addButton: ["Ajouter bouton", "Ajouter bouton", "Ajouter bouton"],
  methodsTitle: ["Méthodes visibles dans l’interface de caisse", "Méthodes visibles dans l’interface de caisse", "Méthodes visibles dans l’interface de caisse"],
  methodsDescription: ["Ordre d’affichage côté UI. Les permissions crédit/fidélité restent contrôlées par le backend.", "Ordre d’affichage côté UI. Les permissions crédit/fidélité restent contrôlées par le backend.", "Ordre d’affichage côté UI. Les permissions crédit/fidélité restent contrôlées par le backend."],
  loyaltyPermission: ["soumis aux permissions fidélité", "soumis aux permissions fidélité", "soumis aux permissions fidélité"],
  creditPermission: ["soumis aux permissions crédit", "soumis aux permissions crédit", "soumis aux permissions crédit"],
  orderAria: ["Ordre de {method}", "Ordre de {method}", "Ordre de {method}"],
  saveBlock: ["Enregistrer ce bloc", "Enregistrer ce bloc", "Enregistrer ce bloc"],
  blocksHint: ["Enregistrez chaque bloc séparément. Les autres modifications restent en attente.", "Enregistrez chaque bloc séparément. Les autres modifications restent en attente.", "Enregistrez chaque bloc séparément. Les autres modifications restent en attente."],
} as const satisfies TextTree;
