import type { TextTree } from "../text.ts";

export const cashControl = {
  page: {
    title: ["Contrôle caisse", "Contrôle caisse", "Contrôle caisse"],
    description: ["Opérations cash et ouvertures tiroir-caisse.", "Opérations cash et ouvertures tiroir-caisse.", "Opérations cash et ouvertures tiroir-caisse."],
    searchLabel: ["Recherche contrôle caisse", "Recherche contrôle caisse", "Recherche contrôle caisse"],
    searchPlaceholder: ["Rechercher par raison, note, utilisateur ou session...", "Rechercher par raison, note, utilisateur ou session...", "Rechercher par raison, note, utilisateur ou session..."],
    searchTouchLabel: ["Rechercher dans le contrôle caisse", "Rechercher dans le contrôle caisse", "Rechercher dans le contrôle caisse"],
    accessDenied: ["Permission insuffisante pour consulter le contrôle caisse.", "Permission insuffisante pour consulter le contrôle caisse.", "Permission insuffisante pour consulter le contrôle caisse."],
  },
  summary: {
    operations: ["Opérations cash", "Opérations cash", "Opérations cash"],
    activeOnly: ["Actives uniquement", "Actives uniquement", "Actives uniquement"],
    active: ["{count} actives", "{count} actives", "{count} actives"],
    netImpact: ["Impact net cash", "Impact net cash", "Impact net cash"],
    drawerOpenings: ["Ouvertures tiroir", "Ouvertures tiroir", "Ouvertures tiroir"],
    hardwareFailures: ["{count} échec matériel", "{count} échec matériel", "{count} échec matériel"],
    sensitiveActions: ["Actions sensibles", "Actions sensibles", "Actions sensibles"],
    sensitiveDetails: ["Corrections / annulations", "Corrections / annulations", "Corrections / annulations"],
  },
  filters: {
    title: ["Filtres contrôle", "Filtres contrôle", "Filtres contrôle"],
    operationsTab: ["Opérations cash", "Opérations cash", "Opérations cash"],
    drawerTab: ["Ouvertures tiroir", "Ouvertures tiroir", "Ouvertures tiroir"],
  },
  loading: {
    operationsTitle: ["Chargement des opérations caisse", "Chargement des opérations caisse", "Chargement des opérations caisse"],
    operationsDescription: ["Lecture des opérations locales.", "Lecture des opérations locales.", "Lecture des opérations locales."],
    drawerTitle: ["Chargement des ouvertures tiroir", "Chargement des ouvertures tiroir", "Chargement des ouvertures tiroir"],
    drawerDescription: ["Lecture des événements locaux.", "Lecture des événements locaux.", "Lecture des événements locaux."],
  },
  detail: {
    operationTitle: ["Détail opération caisse", "Détail opération caisse", "Détail opération caisse"],
    drawerTitle: ["Détail ouverture tiroir", "Détail ouverture tiroir", "Détail ouverture tiroir"],
    closeOperation: ["Fermer le détail opération caisse", "Fermer le détail opération caisse", "Fermer le détail opération caisse"],
    closeDrawer: ["Fermer le détail ouverture tiroir", "Fermer le détail ouverture tiroir", "Fermer le détail ouverture tiroir"],
    cancelOperationTitle: ["Annuler cette opération", "Annuler cette opération", "Annuler cette opération"],
    managerUsername: ["Identifiant manager", "Identifiant manager", "Identifiant manager"],
    managerPin: ["PIN manager", "PIN manager", "PIN manager"],
    cancelOperation: ["Annuler l’opération", "Annuler l’opération", "Annuler l’opération"],
    cancelledBy: ["Annulé par", "Annulé par", "Annulé par"],
  },
  toasts: {
    refreshed: ["Contrôle caisse rafraîchi.", "Contrôle caisse rafraîchi.", "Contrôle caisse rafraîchi."],
    cancelled: ["Opération caisse annulée.", "Opération caisse annulée.", "Opération caisse annulée."],
  },
  operationType: {
    WITHDRAWAL: ["Retrait", "Retrait", "Retrait"],
    DEPOSIT: ["Dépôt", "Dépôt", "Dépôt"],
    EXPENSE: ["Dépense", "Dépense", "Dépense"],
    CORRECTION: ["Correction", "Correction", "Correction"],
  },
  operationStatus: {
    ACTIVE: ["Active", "Active", "Active"],
    CANCELLED: ["Annulée", "Annulée", "Annulée"],
  },
  impact: {
    ALL: ["Tous", "Tous", "Tous"],
    POSITIVE: ["Positif", "Positif", "Positif"],
    NEGATIVE: ["Négatif", "Négatif", "Négatif"],
  },
  direction: {
    INCREASE: ["Augmenter cash attendu", "Augmenter cash attendu", "Augmenter cash attendu"],
    DECREASE: ["Diminuer cash attendu", "Diminuer cash attendu", "Diminuer cash attendu"],
    NONE: ["Non applicable", "Non applicable", "Non applicable"],
  },
  drawerReason: {
    CHANGE_GIVEN_AFTER_SALE: ["Rendre monnaie oubliée", "Rendre monnaie oubliée", "Rendre monnaie oubliée"],
    MONEY_EXCHANGE: ["Échange de monnaie", "Échange de monnaie", "Échange de monnaie"],
    CASH_CHECK: ["Vérification caisse", "Vérification caisse", "Vérification caisse"],
    DRAWER_TEST: ["Test tiroir", "Test tiroir", "Test tiroir"],
    OTHER: ["Autre", "Autre", "Autre"],
  },
  hardwareStatus: {
    NOT_CONFIGURED: ["Tiroir non configuré", "Tiroir non configuré", "Tiroir non configuré"],
    SENT: ["Commande envoyée", "Commande envoyée", "Commande envoyée"],
    FAILED: ["Échec matériel", "Échec matériel", "Échec matériel"],
    SIMULATED: ["Simulé", "Simulé", "Simulé"],
  },
} as const satisfies TextTree;
