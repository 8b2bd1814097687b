import type { TextTree } from "../text.ts";

export const training = {
  modeBar: {
    label: ["MODE FORMATION", "MODE FORMATION", "MODE FORMATION"],
    isolation: ["Données école isolées · reçus Formation imprimables · cloud désactivé", "Données école isolées · reçus Formation imprimables · cloud désactivé", "Données école isolées · reçus Formation imprimables · cloud désactivé"],
    progress: ["{completed}/{total} missions terminées", "{completed}/{total} missions terminées", "{completed}/{total} missions terminées"],
  },
  login: {
    badge: ["Formation", "Formation", "Formation"],
    storeName: ["Boutique école", "Boutique école", "Boutique école"],
    subtitle: ["Orvela POS · Formation pratique", "Orvela POS · Formation pratique", "Orvela POS · Formation pratique"],
    enter: ["Ouvrir la formation", "Ouvrir la formation", "Ouvrir la formation"],
    quickAccess: ["Accès rapide", "Accès rapide", "Accès rapide"],
    quickAccessDescription: ["Choisissez un rôle de démonstration pour vous connecter.", "Choisissez un rôle de démonstration pour vous connecter.", "Choisissez un rôle de démonstration pour vous connecter."],
  },
  page: {
    eyebrow: ["Boutique école", "Boutique école", "Boutique école"],
    title: ["Centre de formation", "Centre de formation", "Centre de formation"],
    description: ["Apprenez la caisse pas à pas, sans toucher aux données du magasin.", "Apprenez la caisse pas à pas, sans toucher aux données du magasin.", "Apprenez la caisse pas à pas, sans toucher aux données du magasin."],
  },
  actions: {
    start: ["Commencer", "Commencer", "Commencer"],
    continue: ["Continuer", "Continuer", "Continuer"],
    retry: ["Recommencer", "Recommencer", "Recommencer"],
    validate: ["Valider la mission", "Valider la mission", "Valider la mission"],
    resetProgress: ["Effacer la progression", "Effacer la progression", "Effacer la progression"],
    resetData: ["Réinitialiser la boutique école", "Réinitialiser la boutique école", "Réinitialiser la boutique école"],
    confirmReset: ["Réinitialiser", "Réinitialiser", "Réinitialiser"],
    exit: ["Retourner en production", "Retourner en production", "Retourner en production"],
  },
  progress: {
    eyebrow: ["Progression", "Progression", "Progression"],
    count: ["{completed} mission(s) sur {total}", "{completed} mission(s) sur {total}", "{completed} mission(s) sur {total}"],
    note: ["La progression est conservée même si les données de la boutique école sont remises à zéro.", "La progression est conservée même si les données de la boutique école sont remises à zéro.", "La progression est conservée même si les données de la boutique école sont remises à zéro."],
  },
  safety: {
    title: ["Un espace sans risque", "Un espace sans risque", "Un espace sans risque"],
    description: [
      "Ce profil utilise sa propre base locale. Vous pouvez imprimer un vrai reçu papier, composé uniquement de données école et clairement marqué Formation sans valeur fiscale. Le tiroir-caisse, la sauvegarde, les mises à jour et la synchronisation cloud restent neutralisés.",
      "Ce profil utilise sa propre base locale. Vous pouvez imprimer un vrai reçu papier, composé uniquement de données école et clairement marqué Formation sans valeur fiscale. Le tiroir-caisse, la sauvegarde, les mises à jour et la synchronisation cloud restent neutralisés.",
      "Ce profil utilise sa propre base locale. Vous pouvez imprimer un vrai reçu papier, composé uniquement de données école et clairement marqué Formation sans valeur fiscale. Le tiroir-caisse, la sauvegarde, les mises à jour et la synchronisation cloud restent neutralisés.",
    ],
  },
  credentials: {
    title: ["Comptes de démonstration", "Comptes de démonstration", "Comptes de démonstration"],
    description: ["Connectez-vous avec un autre rôle pour voir ce qu’il peut faire.", "Connectez-vous avec un autre rôle pour voir ce qu’il peut faire.", "Connectez-vous avec un autre rôle pour voir ce qu’il peut faire."],
    cashier: ["Caissier", "Caissier", "Caissier"],
    supervisor: ["Superviseur", "Superviseur", "Superviseur"],
    trainer: ["Formateur", "Formateur", "Formateur"],
    password: ["Mot de passe commun : {password}", "Mot de passe commun : {password}", "Mot de passe commun : {password}"],
  },
  scenarioList: {
    eyebrow: ["Missions", "Missions", "Missions"],
    title: ["Six situations de la journée", "Six situations de la journée", "Six situations de la journée"],
    minutes: ["{count} min", "{count} min", "{count} min"],
    attempts: ["{count} essai(s)", "{count} essai(s)", "{count} essai(s)"],
    mission: ["Votre mission", "Votre mission", "Votre mission"],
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
      title: ["Ouvrir la caisse sans écart", "Ouvrir la caisse sans écart", "Ouvrir la caisse sans écart"],
      summary: ["Commencer la journée avec un fond initial juste.", "Commencer la journée avec un fond initial juste.", "Commencer la journée avec un fond initial juste."],
      instructions: ["Ouvrez la journée caisse. Saisissez comme espèces comptées exactement le fond initial attendu.", "Ouvrez la journée caisse. Saisissez comme espèces comptées exactement le fond initial attendu.", "Ouvrez la journée caisse. Saisissez comme espèces comptées exactement le fond initial attendu."],
    },
    cashSaleChange: {
      title: ["Vendre et rendre la monnaie", "Vendre et rendre la monnaie", "Vendre et rendre la monnaie"],
      summary: ["Encaisser des espèces et rendre le bon montant.", "Encaisser des espèces et rendre le bon montant.", "Encaisser des espèces et rendre le bon montant."],
      instructions: ["Vendez un seul « Café formation » à 3,00 $. Saisissez 5,00 $ reçus en espèces et rendez 2,00 $.", "Vendez un seul « Café formation » à 3,00 $. Saisissez 5,00 $ reçus en espèces et rendez 2,00 $.", "Vendez un seul « Café formation » à 3,00 $. Saisissez 5,00 $ reçus en espèces et rendez 2,00 $."],
    },
    mixedPayment: {
      title: ["Encaisser un paiement mixte", "Encaisser un paiement mixte", "Encaisser un paiement mixte"],
      summary: ["Répartir une vente entre les espèces et la carte.", "Répartir une vente entre les espèces et la carte.", "Répartir une vente entre les espèces et la carte."],
      instructions: [
        "Vendez un seul « Sandwich formation » à 7,50 $. Encaissez 2,50 $ en espèces et 5,00 $ par carte.",
        "Vendez un seul « Sandwich formation » à 7,50 $. Encaissez 2,50 $ en espèces et 5,00 $ par carte.",
        "Vendez un seul « Sandwich formation » à 7,50 $. Encaissez 2,50 $ en espèces et 5,00 $ par carte.",
      ],
    },
    customerCredit: {
      title: ["Vendre à crédit", "Vendre à crédit", "Vendre à crédit"],
      summary: ["Faire payer une vente sur le crédit d’un client.", "Faire payer une vente sur le crédit d’un client.", "Faire payer une vente sur le crédit d’un client."],
      instructions: [
        "Ajoutez un article au panier, sélectionnez la cliente Awa Diallo, puis payez avec son crédit client.",
        "Ajoutez un article au panier, sélectionnez la cliente Awa Diallo, puis payez avec son crédit client.",
        "Ajoutez un article au panier, sélectionnez la cliente Awa Diallo, puis payez avec son crédit client.",
      ],
    },
    partialReturn: {
      title: ["Faire un retour partiel", "Faire un retour partiel", "Faire un retour partiel"],
      summary: ["Reprendre un article et le remettre en stock.", "Reprendre un article et le remettre en stock.", "Reprendre un article et le remettre en stock."],
      instructions: [
        "Retrouvez la vente FORM-RETURN-001. Retournez une seule « Eau formation », remettez-la en stock et remboursez-la.",
        "Retrouvez la vente FORM-RETURN-001. Retournez une seule « Eau formation », remettez-la en stock et remboursez-la.",
        "Retrouvez la vente FORM-RETURN-001. Retournez une seule « Eau formation », remettez-la en stock et remboursez-la.",
      ],
    },
    closeWithDifference: {
      title: ["Clôturer avec un écart", "Clôturer avec un écart", "Clôturer avec un écart"],
      summary: ["Déclarer un écart de caisse et l’expliquer.", "Déclarer un écart de caisse et l’expliquer.", "Déclarer un écart de caisse et l’expliquer."],
      instructions: [
        "Clôturez la journée caisse avec un montant compté différent des espèces attendues. Expliquez l’écart dans la note.",
        "Clôturez la journée caisse avec un montant compté différent des espèces attendues. Expliquez l’écart dans la note.",
        "Clôturez la journée caisse avec un montant compté différent des espèces attendues. Expliquez l’écart dans la note.",
      ],
    },
  },
  criteria: {
    cashSessionOpened: ["La journée caisse a été ouverte", "La journée caisse a été ouverte", "La journée caisse a été ouverte"],
    openingBalanced: ["Le fond initial ne présente aucun écart", "Le fond initial ne présente aucun écart", "Le fond initial ne présente aucun écart"],
    coffeeSold: ["Un « Café formation » a été vendu seul à 3,00 $", "Un « Café formation » a été vendu seul à 3,00 $", "Un « Café formation » a été vendu seul à 3,00 $"],
    cashReceivedFive: ["5,00 $ ont été reçus en espèces", "5,00 $ ont été reçus en espèces", "5,00 $ ont été reçus en espèces"],
    changeTwo: ["2,00 $ ont été rendus", "2,00 $ ont été rendus", "2,00 $ ont été rendus"],
    sandwichSold: ["Un « Sandwich formation » a été vendu seul à 7,50 $", "Un « Sandwich formation » a été vendu seul à 7,50 $", "Un « Sandwich formation » a été vendu seul à 7,50 $"],
    cashPart: ["2,50 $ ont été payés en espèces", "2,50 $ ont été payés en espèces", "2,50 $ ont été payés en espèces"],
    cardPart: ["5,00 $ ont été payés par carte", "5,00 $ ont été payés par carte", "5,00 $ ont été payés par carte"],
    vipSelected: ["La cliente Awa Diallo a été sélectionnée", "La cliente Awa Diallo a été sélectionnée", "La cliente Awa Diallo a été sélectionnée"],
    creditPayment: ["La vente a été payée avec le crédit client", "La vente a été payée avec le crédit client", "La vente a été payée avec le crédit client"],
    trainingReceiptUsed: ["Le retour porte sur la vente FORM-RETURN-001", "Le retour porte sur la vente FORM-RETURN-001", "Le retour porte sur la vente FORM-RETURN-001"],
    oneItemReturned: ["Une seule « Eau formation » a été retournée", "Une seule « Eau formation » a été retournée", "Une seule « Eau formation » a été retournée"],
    itemRestocked: ["L’article a été remis en stock", "L’article a été remis en stock", "L’article a été remis en stock"],
    cashSessionClosed: ["La journée caisse a été clôturée", "La journée caisse a été clôturée", "La journée caisse a été clôturée"],
    differenceRecorded: ["Un écart de clôture a été enregistré", "Un écart de clôture a été enregistré", "Un écart de clôture a été enregistré"],
    differenceExplained: ["La note de clôture explique l’écart", "La note de clôture explique l’écart", "La note de clôture explique l’écart"],
  },
  messages: {
    completed: ["Mission réussie. La progression a été enregistrée.", "Mission réussie. La progression a été enregistrée.", "Mission réussie. La progression a été enregistrée."],
    incomplete: ["Mission pas encore terminée. Consultez les critères restant à valider.", "Mission pas encore terminée. Consultez les critères restant à valider.", "Mission pas encore terminée. Consultez les critères restant à valider."],
    progressReset: ["La progression a été effacée.", "La progression a été effacée.", "La progression a été effacée."],
  },
  confirm: {
    progressTitle: ["Effacer la progression ?", "Effacer la progression ?", "Effacer la progression ?"],
    progressDescription: [
      "Les missions redeviendront à faire. Les ventes et opérations réalisées dans la boutique école resteront présentes.",
      "Les missions redeviendront à faire. Les ventes et opérations réalisées dans la boutique école resteront présentes.",
      "Les missions redeviendront à faire. Les ventes et opérations réalisées dans la boutique école resteront présentes.",
    ],
    profileTitle: ["Réinitialiser la boutique école ?", "Réinitialiser la boutique école ?", "Réinitialiser la boutique école ?"],
    profileDescription: [
      "Toutes les opérations du profil école seront supprimées et le jeu de démonstration sera recréé au redémarrage. La production ne sera pas touchée.",
      "Toutes les opérations du profil école seront supprimées et le jeu de démonstration sera recréé au redémarrage. La production ne sera pas touchée.",
      "Toutes les opérations du profil école seront supprimées et le jeu de démonstration sera recréé au redémarrage. La production ne sera pas touchée.",
    ],
  },
} as const satisfies TextTree;
