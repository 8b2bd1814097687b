import type { TextTree } from "../../text.ts";

export const workspace = {
  technicalDetails: ["Détails techniques", "Détails techniques", "Détails techniques"],
  unsaved: ["Modifications non enregistrées", "Modifications non enregistrées", "Modifications non enregistrées"],
  show: ["Afficher", "Afficher", "Afficher"],
  pendingOutgoing: ["en attente d’envoi", "en attente d’envoi", "en attente d’envoi"],
  pendingIncoming: ["à traiter sur ce poste", "à traiter sur ce poste", "à traiter sur ce poste"],
  openConflicts: ["décisions en attente", "décisions en attente", "décisions en attente"],
  reviewConflicts: ["Voir les conflits ({count})", "Voir les conflits ({count})", "Voir les conflits ({count})"],
  identity: ["Rattachement du poste · paramètres avancés", "Rattachement du poste · paramètres avancés", "Rattachement du poste · paramètres avancés"],
  identityHelp: [
    "Identifiants de l’organisation, du magasin et de ce poste. Conservez le rattachement existant pour continuer à synchroniser le même historique.",
    "Identifiants de l’organisation, du magasin et de ce poste. Conservez le rattachement existant pour continuer à synchroniser le même historique.",
    "Identifiants de l’organisation, du magasin et de ce poste. Conservez le rattachement existant pour continuer à synchroniser le même historique.",
  ],
  sections: {
    overview: ["État et files d’attente", "État et files d’attente", "État et files d’attente"],
    configuration: ["Connexion et fréquence", "Connexion et fréquence", "Connexion et fréquence"],
    modules: ["Choisir les données", "Choisir les données", "Choisir les données"],
    activity: ["Suivre les échanges", "Suivre les échanges", "Suivre les échanges"],
  },
  selectors: {
    outbox: ["Sorties", "Sorties", "Sorties"],
    inbox: ["Entrées", "Entrées", "Entrées"],
    conflicts: ["Conflits", "Conflits", "Conflits"],
    logs: ["Journal", "Journal", "Journal"],
    export: ["Export CSV", "Export CSV", "Export CSV"],
  },
  views: {
    outbox: ["Sorties · vers le Cloud", "Sorties · vers le Cloud", "Sorties · vers le Cloud"],
    inbox: ["Entrées · depuis le Cloud", "Entrées · depuis le Cloud", "Entrées · depuis le Cloud"],
    conflicts: ["Conflits à résoudre", "Conflits à résoudre", "Conflits à résoudre"],
    logs: ["Journal de synchronisation", "Journal de synchronisation", "Journal de synchronisation"],
    export: ["Exporter l’audit CSV", "Exporter l’audit CSV", "Exporter l’audit CSV"],
  },
  hints: {
    outbox: ["Les opérations préparées sur ce poste, en attente d’envoi ou déjà transmises au Cloud.", "Les opérations préparées sur ce poste, en attente d’envoi ou déjà transmises au Cloud.", "Les opérations préparées sur ce poste, en attente d’envoi ou déjà transmises au Cloud."],
    inbox: ["Les opérations reçues du Cloud, appliquées sur ce poste ou en attente de traitement.", "Les opérations reçues du Cloud, appliquées sur ce poste ou en attente de traitement.", "Les opérations reçues du Cloud, appliquées sur ce poste ou en attente de traitement."],
    conflicts: [
      "Les modifications concurrentes qui nécessitent une décision. Consultez les différences avant de choisir une version.",
      "Les modifications concurrentes qui nécessitent une décision. Consultez les différences avant de choisir une version.",
      "Les modifications concurrentes qui nécessitent une décision. Consultez les différences avant de choisir une version.",
    ],
    logs: ["L’historique des synchronisations, des avertissements et des erreurs de ce poste.", "L’historique des synchronisations, des avertissements et des erreurs de ce poste.", "L’historique des synchronisations, des avertissements et des erreurs de ce poste."],
    export: [
      "Téléchargez un audit pour examiner les échanges et les blocages. Les filtres de cet export sont indépendants des autres vues.",
      "Téléchargez un audit pour examiner les échanges et les blocages. Les filtres de cet export sont indépendants des autres vues.",
      "Téléchargez un audit pour examiner les échanges et les blocages. Les filtres de cet export sont indépendants des autres vues.",
    ],
  },
} as const satisfies TextTree;
