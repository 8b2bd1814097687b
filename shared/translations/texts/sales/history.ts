import type { TextTree } from "../../text.ts";

export const history = {
  title: ["Historique ventes", "Historique ventes", "Historique ventes"],
  description: ["Suivez vos opérations de ventes.", "Suivez vos opérations de ventes.", "Suivez vos opérations de ventes."],
  searchLabel: ["Rechercher une vente", "Rechercher une vente", "Rechercher une vente"],
  searchPlaceholder: ["Rechercher par numéro, client, caissier ou paiement...", "Rechercher par numéro, client, caissier ou paiement...", "Rechercher par numéro, client, caissier ou paiement..."],
  searchTouchLabel: ["Rechercher une vente", "Rechercher une vente", "Rechercher une vente"],
  filtersTitle: ["Filtres ventes", "Filtres ventes", "Filtres ventes"],
  accessDenied: ["Permission insuffisante pour consulter l’historique des ventes.", "Permission insuffisante pour consulter l’historique des ventes.", "Permission insuffisante pour consulter l’historique des ventes."],
  found: ["Ventes trouvées", "Ventes trouvées", "Ventes trouvées"],
  allDatesSummary: ["Toutes dates confondues", "Toutes dates confondues", "Toutes dates confondues"],
  pageTotal: ["Total page", "Total page", "Total page"],
  pagePaid: ["Payé page", "Payé page", "Payé page"],
  pageRemaining: ["Restant page", "Restant page", "Restant page"],
  pageReturned: ["Retourné page", "Retourné page", "Retourné page"],
  creditOnly: ["Ventes à crédit", "Ventes à crédit", "Ventes à crédit"],
  recentFallback: ["Voir les dernières ventes", "Voir les dernières ventes", "Voir les dernières ventes"],
  loadingTitle: ["Chargement des ventes", "Chargement des ventes", "Chargement des ventes"],
  loadingDescription: ["Lecture de l’historique local.", "Lecture de l’historique local.", "Lecture de l’historique local."],
  noSales: ["Aucune vente", "Aucune vente", "Aucune vente"],
  headings: {
    recent: ["Dernières ventes", "Dernières ventes", "Dernières ventes"],
    searchResults: ["Résultats de recherche", "Résultats de recherche", "Résultats de recherche"],
    allDates: ["Toutes les ventes", "Toutes les ventes", "Toutes les ventes"],
    default: ["Ventes", "Ventes", "Ventes"],
  },
  scope: {
    recent: ["Vue récentes active : les ventes affichées peuvent venir de plusieurs journées.", "Vue récentes active : les ventes affichées peuvent venir de plusieurs journées.", "Vue récentes active : les ventes affichées peuvent venir de plusieurs journées."],
    globalSearch: ["Recherche globale active : les résultats ne sont pas limités par date.", "Recherche globale active : les résultats ne sont pas limités par date.", "Recherche globale active : les résultats ne sont pas limités par date."],
    allDates: ["Vue toutes dates active : les ventes affichées peuvent venir de plusieurs journées.", "Vue toutes dates active : les ventes affichées peuvent venir de plusieurs journées.", "Vue toutes dates active : les ventes affichées peuvent venir de plusieurs journées."],
  },
  returnFilter: {
    ALL: ["Tous", "Tous", "Tous"],
    WITH_RETURNS: ["Avec retour", "Avec retour", "Avec retour"],
    WITHOUT_RETURNS: ["Sans retour", "Sans retour", "Sans retour"],
    PARTIAL: ["Retour partiel", "Retour partiel", "Retour partiel"],
    TOTAL: ["Retour total", "Retour total", "Retour total"],
  },
  toasts: {
    refreshed: ["Historique ventes rafraîchi.", "Historique ventes rafraîchi.", "Historique ventes rafraîchi."],
  },
} as const satisfies TextTree;
