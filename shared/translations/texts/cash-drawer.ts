/*
 * Holds the wording of the window that opens the cash drawer, from the session check through the
 * reason and PIN fields to the result messages. Each leaf is a triple in the order French,
 * English, Portuguese, and nested objects such as validation and toasts group related leaves. The
 * tree is data only; texts in index.ts publishes it under the key cashDrawer.
 */
import type { TextTree } from "../text.ts";

/**
 * The as const keeps each triple as a readonly tuple of literal strings, and satisfies checks the
 * shape against TextTree without widening it. By this wording, details are required only when the
 * reason is Other, while the note stays optional, hence the two placeholders. All three toasts say
 * the action was recorded, even when the drawer failed or none is set up, so a rewording should
 * keep that part.
 */
export const cashDrawer = {
  title: ["Ouvrir tiroir-caisse", "Open cash drawer", "Abrir a gaveta de dinheiro"],
  closeLabel: ["Fermer cette fenêtre", "Close this window", "Fechar esta janela"],
  open: ["Ouvrir tiroir", "Open drawer", "Abrir a gaveta"],
  auditNotice: ["Cette action sera enregistrée dans l’audit de la journée caisse.", "This will be recorded in the audit log of the cash day.", "Esta ação ficará registada na auditoria do dia de caixa."],
  checking: ["Vérification session caisse...", "Checking the cash session...", "A verificar a sessão de caixa..."],
  emptyTitle: ["Aucune session de caisse ouverte", "No cash session is open", "Nenhuma sessão de caixa aberta"],
  emptyDescription: ["Ouvrez une journée caisse avant de demander l’ouverture du tiroir.", "Open a cash day before you open the drawer.", "Abra um dia de caixa antes de pedir a abertura da gaveta."],
  denied: ["Permission insuffisante pour ouvrir le tiroir caisse.", "You do not have permission to open the cash drawer.", "Não tem permissão para abrir a gaveta de dinheiro."],
  reason: ["Raison", "Reason", "Motivo"],
  detail: ["Détail", "Details", "Detalhe"],
  note: ["Note", "Note", "Nota"],
  detailPlaceholder: ["Précisez la raison", "Give the reason", "Indique o motivo"],
  notePlaceholder: ["Détail optionnel", "Details (optional)", "Detalhe opcional"],
  userPin: ["PIN utilisateur", "Your PIN", "PIN do utilizador"],
  session: ["Session", "Session", "Sessão"],
  validation: {
    otherDetail: ["Un détail est obligatoire lorsque la raison est Autre.", "Details are required when the reason is Other.", "O detalhe é obrigatório quando o motivo é Outro."],
    pinRequired: ["PIN utilisateur requis.", "Enter your PIN.", "É necessário o PIN do utilizador."],
  },
  toasts: {
    notConfigured: ["Ouverture enregistrée. Tiroir non configuré.", "Opening recorded. No drawer is set up.", "Abertura registada. Gaveta não configurada."],
    failed: ["Ouverture tiroir échouée, action auditée.", "The drawer did not open. The attempt was recorded.", "A abertura da gaveta falhou. A ação ficou registada."],
    opened: ["Ouverture tiroir enregistrée.", "Drawer opening recorded.", "Abertura da gaveta registada."],
  },
} as const satisfies TextTree;
