/*
 * Describes the sections of the settings page. Each entry has the same three parts: a label, a
 * title and a description, each a French, English, Portuguese triple. The texts used inside a
 * section are kept apart from these, in sibling trees such as general and payments. Both are
 * joined in settings/index.ts, so sections.payments.title names the section while
 * settings.payments holds the wording of its contents.
 */
import type { TextTree } from "../../text.ts";

/**
 * Most keys equal the name of the sibling tree in settings, but two do not: print has no tree of
 * that name, its subject being closest to devices, and apiCloud exists as a tree only at the top
 * level of texts. Code that derives one path from the other would therefore miss these two. Label
 * and title are separate even where they are equal, as in payments, because they can differ:
 * general has the label "General" and the title "General information". A new section needs all
 * three parts to match the others.
 */
export const sections = {
  general: {
    label: ["Général", "General", "Geral"],
    title: ["Informations générales", "General information", "Informações gerais"],
    description: ["Identité visible du magasin, langue et informations reprises sur les reçus.", "The shop’s visible identity, language and the information printed on receipts.", "Identidade visível da loja, idioma e informações incluídas nos recibos."],
  },
  receipt: {
    label: ["Reçu", "Receipt", "Recibo"],
    title: ["Reçu client", "Customer receipt", "Recibo do cliente"],
    description: ["Contenu, présentation et aperçu du ticket imprimé.", "Content, layout and preview of the printed receipt.", "Conteúdo, apresentação e pré-visualização do recibo impresso."],
  },
  print: {
    label: ["Périphériques", "Hardware", "Periféricos"],
    title: ["Périphériques locaux", "Local hardware", "Periféricos locais"],
    description: ["Imprimante, scanner, tiroir-caisse et autres appareils connectés à ce poste.", "Printer, scanner, cash drawer and other devices connected to this workstation.", "Impressora, leitor, gaveta de dinheiro e outros dispositivos ligados a este posto."],
  },
  pos: {
    label: ["Caisse / POS", "Till / POS", "Caixa / POS"],
    title: ["Caisse / POS", "Till / POS", "Caixa / POS"],
    description: ["Préférences d'affichage de la caisse sans modifier la logique de vente.", "How the till looks, without changing how sales work.", "Preferências de apresentação da caixa, sem alterar o registo das vendas."],
  },
  payments: {
    label: ["Paiements", "Payments", "Pagamentos"],
    title: ["Paiements", "Payments", "Pagamentos"],
    description: ["Méthodes visibles et raccourcis d'encaissement dans l'interface de caisse.", "Payment methods and shortcuts shown on the till.", "Métodos visíveis e botões de valor rápido no ecrã da caixa."],
  },
  interface: {
    label: ["Interface", "Interface", "Interface"],
    title: ["Interface locale", "Local interface", "Interface local"],
    description: ["Préférences visuelles locales du poste et du clavier tactile.", "Display preferences of this workstation and of the touch keyboard.", "Preferências visuais locais do posto e do teclado tátil."],
  },
  backup: {
    label: ["Sauvegarde", "Backup", "Cópia de segurança"],
    title: ["Sauvegarde", "Backup", "Cópia de segurança"],
    description: ["Préférences de sauvegarde automatique et accès aux opérations de restauration.", "Automatic backup preferences and access to restoring.", "Preferências da cópia automática e acesso às operações de restauro."],
  },
  apiCloud: {
    label: ["API Cloud", "Cloud API", "API Cloud"],
    title: ["API Cloud", "Cloud API", "API Cloud"],
    description: ["Accès aux réglages et contrôles de synchronisation cloud.", "Settings and controls of the Cloud synchronisation.", "Acesso às definições e aos controlos de sincronização Cloud."],
  },
  updates: {
    label: ["Mises à jour", "Updates", "Atualizações"],
    title: ["Mises à jour", "Updates", "Atualizações"],
    description: ["Vérification et installation des nouvelles versions Orvela POS.", "Check for and install new versions of Orvela POS.", "Verificação e instalação das novas versões do Orvela POS."],
  },
  advanced: {
    label: ["Avancé", "Advanced", "Avançado"],
    title: ["Avancé", "Advanced", "Avançado"],
    description: ["Informations techniques et rappels sur les réglages gérés par des modules dédiés.", "Technical information and where to find the settings kept in their own modules.", "Informações técnicas e notas sobre as definições geridas por módulos próprios."],
  },
} as const satisfies TextTree;
