/*
 * Supplies the wording of the sales history page: search, filters, page totals, loading and empty
 * states, and the refresh message. The headings and scope groups work as a pair, one naming the
 * list on show and the other explaining which dates it covers. The tree is mounted in
 * sales/index.ts, so its texts are reached through texts.sales.history. Each leaf is a French,
 * English, Portuguese triple.
 */
import type { TextTree } from "../../text.ts";

/**
 * The two groups do not share all their keys: search results use headings.searchResults but
 * scope.globalSearch, and headings.default has no counterpart in scope. The returnFilter keys also
 * differ from those of returnStatus, where a sale without a return is NONE and not
 * WITHOUT_RETURNS. The pageTotal, pagePaid, pageRemaining and pageReturned labels speak of the
 * page alone, so they do not suit sums over the whole result.
 */
export const history = {
  title: ["Historique ventes", "Sales history", "Histórico de vendas"],
  description: ["Suivez vos opérations de ventes.", "Follow your sales.", "Acompanhe as suas vendas."],
  searchLabel: ["Rechercher une vente", "Search for a sale", "Pesquisar uma venda"],
  searchPlaceholder: ["Rechercher par numéro, client, caissier ou paiement...", "Search by number, customer, cashier or payment...", "Pesquisar por número, cliente, operador ou pagamento..."],
  searchTouchLabel: ["Rechercher une vente", "Search for a sale", "Pesquisar uma venda"],
  filtersTitle: ["Filtres ventes", "Sales filters", "Filtros de vendas"],
  accessDenied: ["Permission insuffisante pour consulter l’historique des ventes.", "You do not have permission to see the sales history.", "Não tem permissão para consultar o histórico de vendas."],
  found: ["Ventes trouvées", "Sales found", "Vendas encontradas"],
  allDatesSummary: ["Toutes dates confondues", "All dates together", "Todas as datas incluídas"],
  pageTotal: ["Total page", "Page total", "Total da página"],
  pagePaid: ["Payé page", "Paid on page", "Pago na página"],
  pageRemaining: ["Restant page", "Due on page", "Restante na página"],
  pageReturned: ["Retourné page", "Returned on page", "Devolvido na página"],
  creditOnly: ["Ventes à crédit", "Credit sales", "Vendas a crédito"],
  recentFallback: ["Voir les dernières ventes", "View latest sales", "Ver as últimas vendas"],
  loadingTitle: ["Chargement des ventes", "Loading sales", "A carregar as vendas"],
  loadingDescription: ["Lecture de l’historique local.", "Reading the local history.", "A ler o histórico local."],
  noSales: ["Aucune vente", "No sales", "Sem vendas"],
  headings: {
    recent: ["Dernières ventes", "Latest sales", "Últimas vendas"],
    searchResults: ["Résultats de recherche", "Search results", "Resultados da pesquisa"],
    allDates: ["Toutes les ventes", "All sales", "Todas as vendas"],
    default: ["Ventes", "Sales", "Vendas"],
  },
  scope: {
    recent: ["Vue récentes active : les ventes affichées peuvent venir de plusieurs journées.", "Latest sales: they may come from several days.", "Vista recente ativa: as vendas apresentadas podem ser de vários dias."],
    globalSearch: ["Recherche globale active : les résultats ne sont pas limités par date.", "Searching all sales, whatever their date.", "Pesquisa global ativa: os resultados não estão limitados por data."],
    allDates: ["Vue toutes dates active : les ventes affichées peuvent venir de plusieurs journées.", "All dates: the sales shown may come from several days.", "Todas as datas: as vendas apresentadas podem ser de vários dias."],
  },
  returnFilter: {
    ALL: ["Tous", "All", "Todas"],
    WITH_RETURNS: ["Avec retour", "With a return", "Com devolução"],
    WITHOUT_RETURNS: ["Sans retour", "Without a return", "Sem devolução"],
    PARTIAL: ["Retour partiel", "Partial return", "Devolução parcial"],
    TOTAL: ["Retour total", "Full return", "Devolução total"],
  },
  toasts: {
    refreshed: ["Historique ventes rafraîchi.", "Sales history refreshed.", "Histórico de vendas atualizado."],
  },
} as const satisfies TextTree;
