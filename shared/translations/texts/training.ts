/*
 * Holds the words of a practice shop where staff learn the till through missions. A mission's
 * title, summary and instructions sit under scenarios, the conditions it is judged by are worded
 * under criteria, and state, progress and messages report how far the learner has come. Other
 * groups word the login, the demonstration accounts and the two resets. Amounts, product names and
 * the sale reference are written into the sentences, so instructions, criteria and the
 * demonstration data have to agree. Leaves are French, English, Portuguese tuples, some with named
 * placeholders.
 */
import type { TextTree } from "../text.ts";

/**
 * Figures must add up across groups: $5.00 received for a $3.00 coffee leaves $2.00 change, as
 * changeTwo says, and $2.50 cash plus $5.00 makes the $7.50 sandwich. Names like “Café formation”
 * stay French in each language because learners look for them in the shop. The title "Six
 * situations" counts the six scenarios, so adding one means rewording it. Clearing progress keeps
 * sales, while resetting the shop deletes operations but keeps progress; the confirm texts must
 * hold that difference. progressDescription quotes the English and Portuguese labels of
 * state.notStarted.
 */
export const training = {
  modeBar: {
    label: ["MODE FORMATION", "TRAINING MODE", "MODO DE FORMAÇÃO"],
    isolation: ["Données école isolées · reçus Formation imprimables · cloud désactivé", "Separate training data · printable training receipts · Cloud off", "Dados da loja-escola isolados · recibos de formação imprimíveis · Cloud desativada"],
    progress: ["{completed}/{total} missions terminées", "{completed}/{total} missions done", "{completed}/{total} missões concluídas"],
  },
  login: {
    badge: ["Formation", "Training", "Formação"],
    storeName: ["Boutique école", "Training shop", "Loja-escola"],
    subtitle: ["Orvela POS · Formation pratique", "Orvela POS · Hands-on training", "Orvela POS · Formação prática"],
    enter: ["Ouvrir la formation", "Open training", "Abrir a formação"],
    quickAccess: ["Accès rapide", "Quick access", "Acesso rápido"],
    quickAccessDescription: ["Choisissez un rôle de démonstration pour vous connecter.", "Choose a demonstration role to sign in.", "Escolha uma função de demonstração para iniciar sessão."],
  },
  page: {
    eyebrow: ["Boutique école", "Training shop", "Loja-escola"],
    title: ["Centre de formation", "Training centre", "Centro de formação"],
    description: ["Apprenez la caisse pas à pas.", "Learn the till step by step.", "Aprenda a caixa passo a passo."],
  },
  actions: {
    start: ["Commencer", "Start", "Começar"],
    continue: ["Continuer", "Continue", "Continuar"],
    retry: ["Recommencer", "Start again", "Recomeçar"],
    validate: ["Valider la mission", "Check the mission", "Validar a missão"],
    resetProgress: ["Effacer la progression", "Clear progress", "Apagar o progresso"],
    resetData: ["Réinitialiser la boutique école", "Reset the training shop", "Repor a loja-escola"],
    confirmReset: ["Réinitialiser", "Reset", "Repor"],
    exit: ["Retourner en production", "Back to the real shop", "Voltar à loja real"],
  },
  progress: {
    eyebrow: ["Progression", "Progress", "Progresso"],
    count: ["{completed} mission(s) sur {total}", "{completed} of {total} missions", "{completed} de {total} missões"],
    note: ["La progression est conservée même si les données de la boutique école sont remises à zéro.", "Your progress is kept even if the data of the training shop is reset.", "O progresso é mantido mesmo que os dados da loja-escola sejam repostos."],
  },
  safety: {
    title: ["Un espace sans risque", "A place without risk", "Um espaço sem riscos"],
    description: [
      "Ce profil utilise sa propre base locale. Vous pouvez imprimer un vrai reçu papier, composé uniquement de données école et clairement marqué Formation sans valeur fiscale. Le tiroir-caisse, la sauvegarde, les mises à jour et la synchronisation cloud restent neutralisés.",
      "This profile uses its own local database. You can print a real paper receipt, made only of training data and clearly marked as not a fiscal receipt. The cash drawer, backups, updates and Cloud synchronisation stay off.",
      "Este perfil usa uma base de dados local própria. Pode imprimir um recibo em papel, composto apenas por dados da loja-escola e claramente marcado como formação sem valor fiscal. A gaveta de dinheiro, a cópia de segurança, as atualizações e a sincronização Cloud ficam desativadas.",
    ],
  },
  credentials: {
    title: ["Comptes de démonstration", "Demonstration accounts", "Contas de demonstração"],
    description: ["Connectez-vous avec un autre rôle pour voir ce qu’il peut faire.", "Sign in with another role to see what it can do.", "Inicie sessão com outra função para ver o que ela permite fazer."],
    cashier: ["Caissier", "Cashier", "Operador de caixa"],
    supervisor: ["Superviseur", "Supervisor", "Supervisor"],
    trainer: ["Formateur", "Trainer", "Formador"],
    password: ["Mot de passe commun : {password}", "Shared password: {password}", "Palavra-passe comum: {password}"],
  },
  scenarioList: {
    eyebrow: ["Missions", "Missions", "Missões"],
    title: ["Six situations de la journée", "Six situations of the day", "Seis situações do dia a dia"],
    minutes: ["{count} min", "{count} min", "{count} min"],
    attempts: ["{count} essai(s)", "{count} attempt(s)", "{count} tentativa(s)"],
    mission: ["Votre mission", "Your mission", "A sua missão"],
  },
  difficulty: {
    beginner: ["Débutant", "Beginner", "Iniciante"],
    intermediate: ["Intermédiaire", "Intermediate", "Intermédio"],
    advanced: ["Avancé", "Advanced", "Avançado"],
  },
  state: {
    notStarted: ["À faire", "To do", "Por fazer"],
    inProgress: ["En cours", "In progress", "Em curso"],
    completed: ["Réussie", "Done", "Concluída"],
  },
  scenarios: {
    openCashExact: {
      title: ["Ouvrir la caisse sans écart", "Open the till without a difference", "Abrir a caixa sem diferença"],
      summary: ["Commencer la journée avec un fond initial juste.", "Start the day with the right opening float.", "Começar o dia com o fundo inicial certo."],
      instructions: [
        "Si une journée caisse est encore ouverte, clôturez-la d’abord. Ouvrez-en une nouvelle et saisissez comme espèces comptées exactement le fond initial attendu.",
        "If a cash day is still open, close it first. Open a new one and, as counted cash, enter exactly the expected opening float.",
        "Se ainda houver um dia de caixa aberto, feche-o primeiro. Abra um novo e introduza, como dinheiro contado, exatamente o fundo inicial esperado.",
      ],
    },
    cashSaleChange: {
      title: ["Vendre et rendre la monnaie", "Sell and give change", "Vender e dar troco"],
      summary: ["Encaisser des espèces et rendre le bon montant.", "Take cash and give back the right amount.", "Receber dinheiro e devolver o valor certo."],
      instructions: [
        "Vendez un seul « Café formation » à 3,00 $. Saisissez 5,00 $ reçus en espèces et rendez 2,00 $.",
        "Sell a single “Café formation” at $3.00. Enter $5.00 received in cash and give $2.00 change.",
        "Venda um único “Café formation” por 3,00 $. Introduza 5,00 $ recebidos em dinheiro e dê 2,00 $ de troco.",
      ],
    },
    mixedPayment: {
      title: ["Encaisser un paiement mixte", "Take a split payment", "Receber um pagamento misto"],
      summary: ["Répartir une vente entre deux modes de paiement.", "Split a sale between two payment methods.", "Dividir uma venda entre dois métodos de pagamento."],
      instructions: [
        "Vendez un seul « Sandwich formation » à 7,50 $. Encaissez 2,50 $ en espèces et, à défaut de carte, 5,00 $ avec les points fidélité de la cliente Awa Diallo.",
        "Sell a single “Sandwich formation” at $7.50. Take $2.50 in cash and, in place of a card, $5.00 in loyalty points of the customer Awa Diallo.",
        "Venda um único “Sandwich formation” por 7,50 $. Receba 2,50 $ em dinheiro e, na falta de cartão, 5,00 $ em pontos de fidelização da cliente Awa Diallo.",
      ],
    },
    customerCredit: {
      title: ["Vendre à crédit", "Sell on credit", "Vender a crédito"],
      summary: ["Vendre à un client qui paiera plus tard.", "Sell to a customer who pays later.", "Vender a um cliente que pagará mais tarde."],
      instructions: ["Ajoutez un article au panier, sélectionnez la cliente Awa Diallo, puis payez avec son crédit client.", "Add an item to the cart, select the customer Awa Diallo, then pay with her customer credit.", "Adicione um artigo ao carrinho, selecione a cliente Awa Diallo e pague com o crédito dela."],
    },
    partialReturn: {
      title: ["Faire un retour partiel", "Make a partial return", "Fazer uma devolução parcial"],
      summary: ["Reprendre un article et le remettre en stock.", "Take back an item and put it back in stock.", "Aceitar um artigo de volta e repô-lo em stock."],
      instructions: [
        "Retrouvez la vente FORM-RETURN-001. Retournez une seule « Eau formation », remettez-la en stock et remboursez-la. Le compte « superviseur » (PIN 5862) donne la validation manager. S’il n’en reste aucune à retourner, réinitialisez d’abord la boutique école.",
        "Find the sale FORM-RETURN-001. Return a single “Eau formation”, put it back in stock and refund it. The account “superviseur” (PIN 5862) gives the manager’s approval. If none is left to return, reset the training shop first.",
        "Encontre a venda FORM-RETURN-001. Devolva uma única “Eau formation”, reponha-a em stock e reembolse-a. A conta “superviseur” (PIN 5862) dá a aprovação do gestor. Se já não restar nenhuma para devolver, reponha primeiro a loja-escola.",
      ],
    },
    closeWithDifference: {
      title: ["Clôturer avec un écart", "Close with a difference", "Fechar com uma diferença"],
      summary: ["Déclarer un écart de caisse et l’expliquer.", "Report a cash difference and explain it.", "Declarar uma diferença de caixa e explicá-la."],
      instructions: [
        "Clôturez la journée caisse avec un montant compté différent des espèces attendues. Expliquez l’écart dans la note.",
        "Close the cash day with a counted amount other than the expected cash. Explain the difference in the note.",
        "Feche o dia de caixa com um valor contado diferente do dinheiro esperado. Explique a diferença na nota.",
      ],
    },
  },
  criteria: {
    cashSessionOpened: ["La journée caisse a été ouverte", "The cash day was opened", "O dia de caixa foi aberto"],
    openingBalanced: ["Le fond initial ne présente aucun écart", "The opening float shows no difference", "O fundo inicial não apresenta diferença"],
    coffeeSold: ["Un « Café formation » a été vendu seul à 3,00 $", "One “Café formation” was sold alone at $3.00", "Foi vendido um único “Café formation”, por 3,00 $"],
    cashReceivedFive: ["5,00 $ ont été reçus en espèces", "$5.00 was received in cash", "Foram recebidos 5,00 $ em dinheiro"],
    changeTwo: ["2,00 $ ont été rendus", "$2.00 change was given", "Foram dados 2,00 $ de troco"],
    sandwichSold: ["Un « Sandwich formation » a été vendu seul à 7,50 $", "One “Sandwich formation” was sold alone at $7.50", "Foi vendido um único “Sandwich formation”, por 7,50 $"],
    cashPart: ["2,50 $ ont été payés en espèces", "$2.50 was paid in cash", "Foram pagos 2,50 $ em dinheiro"],
    cardPart: ["5,00 $ ont été payés par carte ou en points fidélité", "$5.00 was paid by card or in loyalty points", "Foram pagos 5,00 $ por cartão ou em pontos de fidelização"],
    vipSelected: ["La cliente Awa Diallo a été sélectionnée", "The customer Awa Diallo was selected", "A cliente Awa Diallo foi selecionada"],
    creditPayment: ["La vente a été payée avec le crédit client", "The sale was paid with customer credit", "A venda foi paga com crédito de cliente"],
    trainingReceiptUsed: ["Le retour porte sur la vente FORM-RETURN-001", "The return is for the sale FORM-RETURN-001", "A devolução refere-se à venda FORM-RETURN-001"],
    oneItemReturned: ["Une seule « Eau formation » a été retournée", "A single “Eau formation” was returned", "Foi devolvida uma única “Eau formation”"],
    itemRestocked: ["L’article a été remis en stock", "The item was put back in stock", "O artigo foi reposto em stock"],
    cashSessionClosed: ["La journée caisse a été clôturée", "The cash day was closed", "O dia de caixa foi fechado"],
    differenceRecorded: ["Un écart de clôture a été enregistré", "A closing difference was recorded", "Foi registada uma diferença no fecho"],
    differenceExplained: ["La note de clôture explique l’écart", "The closing note explains the difference", "A nota de fecho explica a diferença"],
  },
  messages: {
    completed: ["Mission réussie. La progression a été enregistrée.", "Mission accomplished. Your progress was saved.", "Missão concluída. O progresso foi guardado."],
    incomplete: ["Mission pas encore terminée. Consultez les critères restant à valider.", "The mission is not finished yet. See what remains to be done.", "A missão ainda não está terminada. Consulte os critérios que faltam."],
    progressReset: ["La progression a été effacée.", "Your progress was cleared.", "O progresso foi apagado."],
  },
  confirm: {
    progressTitle: ["Effacer la progression ?", "Clear progress?", "Apagar o progresso?"],
    progressDescription: [
      "Les missions redeviendront à faire. Les ventes et opérations réalisées dans la boutique école resteront présentes.",
      "All missions go back to “To do”. Sales and operations made in the training shop stay.",
      "As missões voltam a “Por fazer”. As vendas e operações feitas na loja-escola são mantidas.",
    ],
    profileTitle: ["Réinitialiser la boutique école ?", "Reset the training shop?", "Repor a loja-escola?"],
    profileDescription: [
      "Toutes les opérations du profil école seront supprimées et le jeu de démonstration sera recréé au redémarrage. La production ne sera pas touchée.",
      "All operations of the training profile are deleted, and the demonstration data is created again when the application restarts. The real shop is not touched.",
      "Todas as operações da loja-escola serão eliminadas e os dados de demonstração serão recriados ao reiniciar. A loja real não é afetada.",
    ],
  },
} as const satisfies TextTree;
