/*
 * Words the working area of the API Cloud screens, from section headings down to the explanation
 * of each activity view. Activity is described by three parallel groups, selectors, views and
 * hints, which share the keys outbox, inbox, conflicts, logs and export. One key therefore yields
 * a short label for choosing the view, a full title and a sentence of help. The sections group is
 * keyed like the tabs in tabs.ts instead, so the two sets of keys are not interchangeable.
 */
import type { TextTree } from "../../text.ts";

/**
 * Adding an activity view means adding its key to selectors, views and hints alike, as the type
 * check does not compare them. pendingOutgoing, pendingIncoming and openConflicts start in lower
 * case because they read as the end of a phrase, as in "3 waiting to be sent". reviewConflicts
 * carries its number itself: count 4 gives "View conflicts (4)". Some wording is repeated
 * elsewhere and should change together: views.conflicts matches conflicts.title, and views.logs
 * matches tables.logTitle. The export hint states that its filters are independent of the other
 * views, so it holds as long as the screen keeps them apart.
 */
export const workspace = {
  technicalDetails: ["Détails techniques", "Technical details", "Detalhes técnicos"],
  unsaved: ["Modifications non enregistrées", "Unsaved changes", "Alterações não guardadas"],
  show: ["Afficher", "Show", "Mostrar"],
  pendingOutgoing: ["en attente d’envoi", "waiting to be sent", "a aguardar envio"],
  pendingIncoming: ["à traiter sur ce poste", "to process on this workstation", "a tratar neste posto"],
  openConflicts: ["décisions en attente", "decisions pending", "decisões pendentes"],
  reviewConflicts: ["Voir les conflits ({count})", "View conflicts ({count})", "Ver os conflitos ({count})"],
  identity: ["Rattachement du poste · paramètres avancés", "Workstation link · advanced settings", "Associação do posto · definições avançadas"],
  identityHelp: [
    "Identifiants de l’organisation, du magasin et de ce poste. Conservez le rattachement existant pour continuer à synchroniser le même historique.",
    "IDs of the organisation, the shop and this workstation. Keep the existing link to go on synchronising the same history.",
    "Identificadores da organização, da loja e deste posto. Mantenha a associação existente para continuar a sincronizar o mesmo histórico.",
  ],
  sections: {
    overview: ["État et files d’attente", "Status and queues", "Estado e filas de espera"],
    configuration: ["Connexion et fréquence", "Connection and frequency", "Ligação e frequência"],
    modules: ["Choisir les données", "Choose data", "Escolher os dados"],
    activity: ["Suivre les échanges", "Follow exchanges", "Envios e receções"],
  },
  selectors: {
    outbox: ["Sorties", "Outgoing", "Saídas"],
    inbox: ["Entrées", "Received", "Entradas"],
    conflicts: ["Conflits", "Conflicts", "Conflitos"],
    logs: ["Journal", "Log", "Registo"],
    export: ["Export CSV", "CSV export", "Exportar CSV"],
  },
  views: {
    outbox: ["Sorties · vers le Cloud", "Outgoing · to the Cloud", "Saídas · para a Cloud"],
    inbox: ["Entrées · depuis le Cloud", "Received · from the Cloud", "Entradas · da Cloud"],
    conflicts: ["Conflits à résoudre", "Conflicts to resolve", "Conflitos a resolver"],
    logs: ["Journal de synchronisation", "Synchronisation log", "Registo de sincronização"],
    export: ["Exporter l’audit CSV", "Export audit as CSV", "Exportar a auditoria em CSV"],
  },
  hints: {
    outbox: ["Les opérations préparées sur ce poste, en attente d’envoi ou déjà transmises au Cloud.", "Operations prepared on this workstation, waiting to be sent or already passed on to the Cloud.", "As operações preparadas neste posto, a aguardar envio ou já transmitidas à Cloud."],
    inbox: ["Les opérations reçues du Cloud, appliquées sur ce poste ou en attente de traitement.", "Operations received from the Cloud, applied on this workstation or still to be processed.", "As operações recebidas da Cloud, aplicadas neste posto ou a aguardar tratamento."],
    conflicts: [
      "Les modifications concurrentes qui nécessitent une décision. Consultez les différences avant de choisir une version.",
      "Competing changes that need a decision. Look at the differences before you choose a version.",
      "As alterações simultâneas que exigem uma decisão. Consulte as diferenças antes de escolher uma versão.",
    ],
    logs: ["L’historique des synchronisations, des avertissements et des erreurs de ce poste.", "History of the synchronisations, warnings and errors of this workstation.", "O histórico das sincronizações, dos avisos e dos erros deste posto."],
    export: [
      "Téléchargez un audit pour examiner les échanges et les blocages. Les filtres de cet export sont indépendants des autres vues.",
      "Download an audit to examine exchanges and blocks. The filters of this export do not depend on the other views.",
      "Transfira uma auditoria para examinar as trocas de dados e os bloqueios. Os filtros desta exportação são independentes das outras vistas.",
    ],
  },
} as const satisfies TextTree;
