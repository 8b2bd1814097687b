import type { TextTree } from "../../text.ts";

export const sections = {
  general: {
    label: ["Général", "Général", "Général"],
    title: ["Informations générales", "Informations générales", "Informations générales"],
    description: ["Identité visible du magasin, langue et informations reprises sur les reçus.", "Identité visible du magasin, langue et informations reprises sur les reçus.", "Identité visible du magasin, langue et informations reprises sur les reçus."],
  },
  receipt: {
    label: ["Reçu", "Reçu", "Reçu"],
    title: ["Reçu client", "Reçu client", "Reçu client"],
    description: ["Contenu, présentation et aperçu du ticket imprimé.", "Contenu, présentation et aperçu du ticket imprimé.", "Contenu, présentation et aperçu du ticket imprimé."],
  },
  print: {
    label: ["Périphériques", "Périphériques", "Périphériques"],
    title: ["Périphériques locaux", "Périphériques locaux", "Périphériques locaux"],
    description: ["Imprimante, scanner, tiroir-caisse et autres appareils connectés à ce poste.", "Imprimante, scanner, tiroir-caisse et autres appareils connectés à ce poste.", "Imprimante, scanner, tiroir-caisse et autres appareils connectés à ce poste."],
  },
  pos: {
    label: ["Caisse / POS", "Caisse / POS", "Caisse / POS"],
    title: ["Caisse / POS", "Caisse / POS", "Caisse / POS"],
    description: ["Préférences d'affichage de la caisse sans modifier la logique de vente.", "Préférences d'affichage de la caisse sans modifier la logique de vente.", "Préférences d'affichage de la caisse sans modifier la logique de vente."],
  },
  payments: {
    label: ["Paiements", "Paiements", "Paiements"],
    title: ["Paiements", "Paiements", "Paiements"],
    description: ["Méthodes visibles et raccourcis d'encaissement dans l'interface de caisse.", "Méthodes visibles et raccourcis d'encaissement dans l'interface de caisse.", "Méthodes visibles et raccourcis d'encaissement dans l'interface de caisse."],
  },
  interface: {
    label: ["Interface", "Interface", "Interface"],
    title: ["Interface locale", "Interface locale", "Interface locale"],
    description: ["Préférences visuelles locales du poste et du clavier tactile.", "Préférences visuelles locales du poste et du clavier tactile.", "Préférences visuelles locales du poste et du clavier tactile."],
  },
  backup: {
    label: ["Sauvegarde", "Sauvegarde", "Sauvegarde"],
    title: ["Sauvegarde", "Sauvegarde", "Sauvegarde"],
    description: ["Préférences de sauvegarde automatique et accès aux opérations de restauration.", "Préférences de sauvegarde automatique et accès aux opérations de restauration.", "Préférences de sauvegarde automatique et accès aux opérations de restauration."],
  },
  apiCloud: {
    label: ["API Cloud", "API Cloud", "API Cloud"],
    title: ["API Cloud", "API Cloud", "API Cloud"],
    description: ["Accès aux réglages et contrôles de synchronisation cloud.", "Accès aux réglages et contrôles de synchronisation cloud.", "Accès aux réglages et contrôles de synchronisation cloud."],
  },
  updates: {
    label: ["Mises à jour", "Mises à jour", "Mises à jour"],
    title: ["Mises à jour", "Mises à jour", "Mises à jour"],
    description: ["Vérification et installation des nouvelles versions Orvela POS.", "Vérification et installation des nouvelles versions Orvela POS.", "Vérification et installation des nouvelles versions Orvela POS."],
  },
  advanced: {
    label: ["Avancé", "Avancé", "Avancé"],
    title: ["Avancé", "Avancé", "Avancé"],
    description: ["Informations techniques et rappels sur les réglages gérés par des modules dédiés.", "Informations techniques et rappels sur les réglages gérés par des modules dédiés.", "Informations techniques et rappels sur les réglages gérés par des modules dédiés."],
  },
} as const satisfies TextTree;
