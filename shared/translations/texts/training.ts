import type { TextTree } from "../text.ts";

export const training = {
  modeBar: {
    label: ["MODE FORMATION", "MODE FORMATION", "MODE FORMATION"],
    isolation: ["Données école isolées · reçus Formation imprimables · cloud désactivé", "Données école isolées · reçus Formation imprimables · cloud désactivé", "Données école isolées · reçus Formation imprimables · cloud désactivé"],
    progress: ["{completed}/{total} missions terminées", "{completed}/{total} missions terminées", "{completed}/{total} missions terminées"],
  },
  login: {
    badge: ["training.login.badge", "training.login.badge", "training.login.badge"],
    storeName: ["Boutique école", "Boutique école", "Boutique école"],
    subtitle: ["Orvela POS · Formation pratique", "Orvela POS · Formation pratique", "Orvela POS · Formation pratique"],
    enter: ["training.login.enter", "training.login.enter", "training.login.enter"],
    quickAccess: ["training.login.quickAccess", "training.login.quickAccess", "training.login.quickAccess"],
    quickAccessDescription: ["training.login.quickAccessDescription", "training.login.quickAccessDescription", "training.login.quickAccessDescription"],
  },
  page: {
    eyebrow: ["training.page.eyebrow", "training.page.eyebrow", "training.page.eyebrow"],
    title: ["training.page.title", "training.page.title", "training.page.title"],
    description: ["training.page.description", "training.page.description", "training.page.description"],
  },
  actions: {
    start: ["training.actions.start", "training.actions.start", "training.actions.start"],
    continue: ["training.actions.continue", "training.actions.continue", "training.actions.continue"],
    retry: ["training.actions.retry", "training.actions.retry", "training.actions.retry"],
    validate: ["training.actions.validate", "training.actions.validate", "training.actions.validate"],
    resetProgress: ["training.actions.resetProgress", "training.actions.resetProgress", "training.actions.resetProgress"],
    resetData: ["training.actions.resetData", "training.actions.resetData", "training.actions.resetData"],
    confirmReset: ["training.actions.confirmReset", "training.actions.confirmReset", "training.actions.confirmReset"],
    exit: ["Retourner en production", "Retourner en production", "Retourner en production"],
  },
  progress: {
    eyebrow: ["training.progress.eyebrow", "training.progress.eyebrow", "training.progress.eyebrow"],
    count: ["{completed} mission(s) sur {total}", "{completed} mission(s) sur {total}", "{completed} mission(s) sur {total}"],
    note: ["La progression est conservée même si les données de la boutique école sont remises à zéro.", "La progression est conservée même si les données de la boutique école sont remises à zéro.", "La progression est conservée même si les données de la boutique école sont remises à zéro."],
  },
  safety: {
    title: ["training.safety.title", "training.safety.title", "training.safety.title"],
    description: [
      "Ce profil utilise sa propre base locale. Vous pouvez imprimer un vrai reçu papier, composé uniquement de données école et clairement marqué Formation sans valeur fiscale. Le tiroir-caisse, la sauvegarde, les mises à jour et la synchronisation cloud restent neutralisés.",
      "Ce profil utilise sa propre base locale. Vous pouvez imprimer un vrai reçu papier, composé uniquement de données école et clairement marqué Formation sans valeur fiscale. Le tiroir-caisse, la sauvegarde, les mises à jour et la synchronisation cloud restent neutralisés.",
      "Ce profil utilise sa propre base locale. Vous pouvez imprimer un vrai reçu papier, composé uniquement de données école et clairement marqué Formation sans valeur fiscale. Le tiroir-caisse, la sauvegarde, les mises à jour et la synchronisation cloud restent neutralisés.",
    ],
  },
  credentials: {
    title: ["training.credentials.title", "training.credentials.title", "training.credentials.title"],
    description: ["training.credentials.description", "training.credentials.description", "training.credentials.description"],
    cashier: ["Caissier", "Caissier", "Caissier"],
    supervisor: ["Superviseur", "Superviseur", "Superviseur"],
    trainer: ["Formateur", "Formateur", "Formateur"],
    password: ["Mot de passe commun : {password}", "Mot de passe commun : {password}", "Mot de passe commun : {password}"],
  },
  scenarioList: {
    eyebrow: ["training.scenarioList.eyebrow", "training.scenarioList.eyebrow", "training.scenarioList.eyebrow"],
    title: ["training.scenarioList.title", "training.scenarioList.title", "training.scenarioList.title"],
    minutes: ["training.scenarioList.minutes {count}", "training.scenarioList.minutes {count}", "training.scenarioList.minutes {count}"],
    attempts: ["training.scenarioList.attempts {count}", "training.scenarioList.attempts {count}", "training.scenarioList.attempts {count}"],
    mission: ["training.scenarioList.mission", "training.scenarioList.mission", "training.scenarioList.mission"],
  },
  difficulty: {
    beginner: ["Débutant", "Débutant", "Débutant"],
    intermediate: ["Intermédiaire", "Intermédiaire", "Intermédiaire"],
    advanced: ["Avancé", "Avancé", "Avancé"],
  },
  state: {
    notStarted: ["À faire", "À faire", "À faire"],
    inProgress: ["En cours", "En cours", "En cours"],
    completed: ["Réussie", "Réussie", "Réussie"],
  },
  scenarios: {
    openCashExact: {
      title: ["training.scenarios.openCashExact.title", "training.scenarios.openCashExact.title", "training.scenarios.openCashExact.title"],
      summary: ["training.scenarios.openCashExact.summary", "training.scenarios.openCashExact.summary", "training.scenarios.openCashExact.summary"],
      instructions: ["training.scenarios.openCashExact.instructions", "training.scenarios.openCashExact.instructions", "training.scenarios.openCashExact.instructions"],
    },
    cashSaleChange: {
      title: ["training.scenarios.cashSaleChange.title", "training.scenarios.cashSaleChange.title", "training.scenarios.cashSaleChange.title"],
      summary: ["training.scenarios.cashSaleChange.summary", "training.scenarios.cashSaleChange.summary", "training.scenarios.cashSaleChange.summary"],
      instructions: ["training.scenarios.cashSaleChange.instructions", "training.scenarios.cashSaleChange.instructions", "training.scenarios.cashSaleChange.instructions"],
    },
    mixedPayment: {
      title: ["training.scenarios.mixedPayment.title", "training.scenarios.mixedPayment.title", "training.scenarios.mixedPayment.title"],
      summary: ["training.scenarios.mixedPayment.summary", "training.scenarios.mixedPayment.summary", "training.scenarios.mixedPayment.summary"],
      instructions: ["training.scenarios.mixedPayment.instructions", "training.scenarios.mixedPayment.instructions", "training.scenarios.mixedPayment.instructions"],
    },
    customerCredit: {
      title: ["training.scenarios.customerCredit.title", "training.scenarios.customerCredit.title", "training.scenarios.customerCredit.title"],
      summary: ["training.scenarios.customerCredit.summary", "training.scenarios.customerCredit.summary", "training.scenarios.customerCredit.summary"],
      instructions: ["training.scenarios.customerCredit.instructions", "training.scenarios.customerCredit.instructions", "training.scenarios.customerCredit.instructions"],
    },
    partialReturn: {
      title: ["training.scenarios.partialReturn.title", "training.scenarios.partialReturn.title", "training.scenarios.partialReturn.title"],
      summary: ["training.scenarios.partialReturn.summary", "training.scenarios.partialReturn.summary", "training.scenarios.partialReturn.summary"],
      instructions: ["training.scenarios.partialReturn.instructions", "training.scenarios.partialReturn.instructions", "training.scenarios.partialReturn.instructions"],
    },
    closeWithDifference: {
      title: ["training.scenarios.closeWithDifference.title", "training.scenarios.closeWithDifference.title", "training.scenarios.closeWithDifference.title"],
      summary: ["training.scenarios.closeWithDifference.summary", "training.scenarios.closeWithDifference.summary", "training.scenarios.closeWithDifference.summary"],
      instructions: ["training.scenarios.closeWithDifference.instructions", "training.scenarios.closeWithDifference.instructions", "training.scenarios.closeWithDifference.instructions"],
    },
  },
  criteria: {
    cashSessionOpened: ["training.criteria.cashSessionOpened", "training.criteria.cashSessionOpened", "training.criteria.cashSessionOpened"],
    openingBalanced: ["training.criteria.openingBalanced", "training.criteria.openingBalanced", "training.criteria.openingBalanced"],
    coffeeSold: ["training.criteria.coffeeSold", "training.criteria.coffeeSold", "training.criteria.coffeeSold"],
    cashReceivedFive: ["training.criteria.cashReceivedFive", "training.criteria.cashReceivedFive", "training.criteria.cashReceivedFive"],
    changeTwo: ["training.criteria.changeTwo", "training.criteria.changeTwo", "training.criteria.changeTwo"],
    sandwichSold: ["training.criteria.sandwichSold", "training.criteria.sandwichSold", "training.criteria.sandwichSold"],
    cashPart: ["training.criteria.cashPart", "training.criteria.cashPart", "training.criteria.cashPart"],
    cardPart: ["training.criteria.cardPart", "training.criteria.cardPart", "training.criteria.cardPart"],
    vipSelected: ["training.criteria.vipSelected", "training.criteria.vipSelected", "training.criteria.vipSelected"],
    creditPayment: ["training.criteria.creditPayment", "training.criteria.creditPayment", "training.criteria.creditPayment"],
    trainingReceiptUsed: ["training.criteria.trainingReceiptUsed", "training.criteria.trainingReceiptUsed", "training.criteria.trainingReceiptUsed"],
    oneItemReturned: ["training.criteria.oneItemReturned", "training.criteria.oneItemReturned", "training.criteria.oneItemReturned"],
    itemRestocked: ["L’article a été remis en stock", "L’article a été remis en stock", "L’article a été remis en stock"],
    cashSessionClosed: ["training.criteria.cashSessionClosed", "training.criteria.cashSessionClosed", "training.criteria.cashSessionClosed"],
    differenceRecorded: ["training.criteria.differenceRecorded", "training.criteria.differenceRecorded", "training.criteria.differenceRecorded"],
    differenceExplained: ["training.criteria.differenceExplained", "training.criteria.differenceExplained", "training.criteria.differenceExplained"],
  },
  messages: {
    completed: ["Mission réussie. La progression a été enregistrée.", "Mission réussie. La progression a été enregistrée.", "Mission réussie. La progression a été enregistrée."],
    incomplete: ["Mission pas encore terminée. Consultez les critères restant à valider.", "Mission pas encore terminée. Consultez les critères restant à valider.", "Mission pas encore terminée. Consultez les critères restant à valider."],
    progressReset: ["training.messages.progressReset", "training.messages.progressReset", "training.messages.progressReset"],
  },
  confirm: {
    progressTitle: ["training.confirm.progressTitle", "training.confirm.progressTitle", "training.confirm.progressTitle"],
    progressDescription: [
      "Les missions redeviendront à faire. Les ventes et opérations réalisées dans la boutique école resteront présentes.",
      "Les missions redeviendront à faire. Les ventes et opérations réalisées dans la boutique école resteront présentes.",
      "Les missions redeviendront à faire. Les ventes et opérations réalisées dans la boutique école resteront présentes.",
    ],
    profileTitle: ["training.confirm.profileTitle", "training.confirm.profileTitle", "training.confirm.profileTitle"],
    profileDescription: [
      "Toutes les opérations du profil école seront supprimées et le jeu de démonstration sera recréé au redémarrage. La production ne sera pas touchée.",
      "Toutes les opérations du profil école seront supprimées et le jeu de démonstration sera recréé au redémarrage. La production ne sera pas touchée.",
      "Toutes les opérations du profil école seront supprimées et le jeu de démonstration sera recréé au redémarrage. La production ne sera pas touchée.",
    ],
  },
} as const satisfies TextTree;
