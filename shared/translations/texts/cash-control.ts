/*
 * Words the cash control screen, which deals with two kinds of record: cash operations and
 * openings of the cash drawer. The summary, filters, loading and detail groups have texts for both
 * kinds, usually under keys that name one or the other. The remaining groups with upper-case keys
 * turn codes into labels: type, status, impact and direction for operations, reason and hardware
 * status for drawer openings. Each text is a French, English and Portuguese triple, and the
 * counters use a {count} placeholder that the caller fills in.
 */
import type { TextTree } from "../text.ts";

/**
 * With count 3, summary.active reads "3 active" and hardwareFailures "3 hardware failure(s)". The
 * tab labels in filters repeat summary.operations and summary.drawerOpenings word for word, so a
 * change to one belongs in the other. Status labels are feminine in French and Portuguese,
 * "Annulée" and "Cancelada", to agree with the word for operation. impact and direction are not
 * interchangeable: the first names a sign and includes ALL for no restriction, the second says how
 * expected cash moves and includes NONE for not applicable. hardwareStatus.SENT reports a command
 * sent and does not say that the drawer opened.
 */
export const cashControl = {
  page: {
    title: ["Contrôle caisse", "Cash control", "Controlo de caixa"],
    description: ["Opérations cash et ouvertures tiroir-caisse.", "Cash operations and drawer openings.", "Operações de caixa e aberturas da gaveta."],
    searchLabel: ["Recherche contrôle caisse", "Search cash control", "Pesquisa no controlo de caixa"],
    searchPlaceholder: ["Rechercher par raison, note, utilisateur ou session...", "Search by reason, note, user or session...", "Pesquisar por motivo, nota, utilizador ou sessão..."],
    searchTouchLabel: ["Rechercher dans le contrôle caisse", "Search cash control", "Pesquisar no controlo de caixa"],
    accessDenied: ["Permission insuffisante pour consulter le contrôle caisse.", "You do not have permission to see cash control.", "Não tem permissão para consultar o controlo de caixa."],
  },
  summary: {
    operations: ["Opérations cash", "Cash operations", "Operações de caixa"],
    activeOnly: ["Actives uniquement", "Active only", "Apenas ativas"],
    active: ["{count} actives", "{count} active", "{count} ativa(s)"],
    netImpact: ["Impact net cash", "Net effect on cash", "Impacto líquido na caixa"],
    drawerOpenings: ["Ouvertures tiroir", "Drawer openings", "Aberturas da gaveta"],
    hardwareFailures: ["{count} échec matériel", "{count} hardware failure(s)", "{count} falha(s) do equipamento"],
    sensitiveActions: ["Actions sensibles", "Sensitive actions", "Ações sensíveis"],
    sensitiveDetails: ["Corrections / annulations", "Corrections / cancellations", "Correções / cancelamentos"],
  },
  filters: {
    title: ["Filtres contrôle", "Filters", "Filtros de controlo"],
    operationsTab: ["Opérations cash", "Cash operations", "Operações de caixa"],
    drawerTab: ["Ouvertures tiroir", "Drawer openings", "Aberturas da gaveta"],
  },
  loading: {
    operationsTitle: ["Chargement des opérations caisse", "Loading cash operations", "A carregar as operações de caixa"],
    operationsDescription: ["Lecture des opérations locales.", "Reading the local operations.", "A ler as operações locais."],
    drawerTitle: ["Chargement des ouvertures tiroir", "Loading drawer openings", "A carregar as aberturas da gaveta"],
    drawerDescription: ["Lecture des événements locaux.", "Reading the local events.", "A ler os eventos locais."],
  },
  detail: {
    operationTitle: ["Détail opération caisse", "Cash operation details", "Detalhes da operação de caixa"],
    drawerTitle: ["Détail ouverture tiroir", "Drawer opening details", "Detalhes da abertura da gaveta"],
    closeOperation: ["Fermer le détail opération caisse", "Close the cash operation details", "Fechar os detalhes da operação de caixa"],
    closeDrawer: ["Fermer le détail ouverture tiroir", "Close the drawer opening details", "Fechar os detalhes da abertura da gaveta"],
    cancelOperationTitle: ["Annuler cette opération", "Cancel this operation", "Cancelar esta operação"],
    managerUsername: ["Identifiant manager", "Manager’s username", "Utilizador do gestor"],
    managerPin: ["PIN manager", "Manager’s PIN", "PIN do gestor"],
    cancelOperation: ["Annuler l’opération", "Cancel operation", "Cancelar a operação"],
    cancelledBy: ["Annulé par", "Cancelled by", "Cancelado por"],
  },
  toasts: {
    refreshed: ["Contrôle caisse rafraîchi.", "Cash control refreshed.", "Controlo de caixa atualizado."],
    cancelled: ["Opération caisse annulée.", "Cash operation cancelled.", "Operação de caixa cancelada."],
  },
  operationType: {
    WITHDRAWAL: ["Retrait", "Withdrawal", "Retirada"],
    DEPOSIT: ["Dépôt", "Deposit", "Depósito"],
    EXPENSE: ["Dépense", "Expense", "Despesa"],
    CORRECTION: ["Correction", "Correction", "Correção"],
  },
  operationStatus: {
    ACTIVE: ["Active", "Active", "Ativa"],
    CANCELLED: ["Annulée", "Cancelled", "Cancelada"],
  },
  impact: {
    ALL: ["Tous", "All", "Todos"],
    POSITIVE: ["Positif", "Positive", "Positivo"],
    NEGATIVE: ["Négatif", "Negative", "Negativo"],
  },
  direction: {
    INCREASE: ["Augmenter cash attendu", "Increase expected cash", "Aumentar o dinheiro esperado"],
    DECREASE: ["Diminuer cash attendu", "Decrease expected cash", "Diminuir o dinheiro esperado"],
    NONE: ["Non applicable", "Not applicable", "Não aplicável"],
  },
  drawerReason: {
    CHANGE_GIVEN_AFTER_SALE: ["Rendre monnaie oubliée", "Give forgotten change", "Dar troco esquecido"],
    MONEY_EXCHANGE: ["Échange de monnaie", "Swap notes and coins", "Trocar notas e moedas"],
    CASH_CHECK: ["Vérification caisse", "Cash check", "Verificação da caixa"],
    DRAWER_TEST: ["Test tiroir", "Drawer test", "Teste da gaveta"],
    OTHER: ["Autre", "Other", "Outro"],
    AUTOMATIC: ["Automatique après vente", "Automatic after a sale", "Automática após venda"],
  },
  hardwareStatus: {
    NOT_CONFIGURED: ["Tiroir non configuré", "Drawer not set up", "Gaveta não configurada"],
    SENT: ["Commande envoyée", "Command sent", "Comando enviado"],
    FAILED: ["Échec matériel", "Hardware failure", "Falha do equipamento"],
    SIMULATED: ["Simulé", "Simulated", "Simulado"],
  },
} as const satisfies TextTree;
