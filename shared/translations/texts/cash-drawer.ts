import type { TextTree } from "../text.ts";

export const cashDrawer = {
  title: ["Ouvrir tiroir-caisse", "Ouvrir tiroir-caisse", "Ouvrir tiroir-caisse"],
  closeLabel: ["Fermer l’ouverture du tiroir", "Fermer l’ouverture du tiroir", "Fermer l’ouverture du tiroir"],
  open: ["Ouvrir tiroir", "Ouvrir tiroir", "Ouvrir tiroir"],
  auditNotice: ["Cette action sera enregistrée dans l’audit de la journée caisse.", "Cette action sera enregistrée dans l’audit de la journée caisse.", "Cette action sera enregistrée dans l’audit de la journée caisse."],
  checking: ["Vérification session caisse...", "Vérification session caisse...", "Vérification session caisse..."],
  emptyTitle: ["Aucune session de caisse ouverte", "Aucune session de caisse ouverte", "Aucune session de caisse ouverte"],
  emptyDescription: ["Ouvrez une journée caisse avant de demander l’ouverture du tiroir.", "Ouvrez une journée caisse avant de demander l’ouverture du tiroir.", "Ouvrez une journée caisse avant de demander l’ouverture du tiroir."],
  denied: ["Permission insuffisante pour ouvrir le tiroir caisse.", "Permission insuffisante pour ouvrir le tiroir caisse.", "Permission insuffisante pour ouvrir le tiroir caisse."],
  reason: ["Raison", "Raison", "Raison"],
  detail: ["Détail", "Détail", "Détail"],
  note: ["Note", "Note", "Note"],
  detailPlaceholder: ["Précisez la raison", "Précisez la raison", "Précisez la raison"],
  notePlaceholder: ["Détail optionnel", "Détail optionnel", "Détail optionnel"],
  userPin: ["PIN utilisateur", "PIN utilisateur", "PIN utilisateur"],
  session: ["Session", "Session", "Session"],
  validation: {
    otherDetail: ["Un détail est obligatoire lorsque la raison est Autre.", "Un détail est obligatoire lorsque la raison est Autre.", "Un détail est obligatoire lorsque la raison est Autre."],
    pinRequired: ["PIN utilisateur requis.", "PIN utilisateur requis.", "PIN utilisateur requis."],
  },
  toasts: {
    notConfigured: ["Ouverture enregistrée. Tiroir non configuré.", "Ouverture enregistrée. Tiroir non configuré.", "Ouverture enregistrée. Tiroir non configuré."],
    failed: ["Ouverture tiroir échouée, action auditée.", "Ouverture tiroir échouée, action auditée.", "Ouverture tiroir échouée, action auditée."],
    opened: ["Ouverture tiroir enregistrée.", "Ouverture tiroir enregistrée.", "Ouverture tiroir enregistrée."],
  },
} as const satisfies TextTree;
