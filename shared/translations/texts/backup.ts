import type { TextTree } from "../text.ts";

export const backup = {
  page: {
    eyebrow: ["Données locales", "Données locales", "Données locales"],
    title: ["Sauvegarde et restauration", "Sauvegarde et restauration", "Sauvegarde et restauration"],
    description: ["Sauvegardes locales vérifiées par manifest, checksum et contrôle SQLite.", "Sauvegardes locales vérifiées par manifest, checksum et contrôle SQLite.", "Sauvegardes locales vérifiées par manifest, checksum et contrôle SQLite."],
  },
  actions: {
    create: ["Créer une sauvegarde", "Créer une sauvegarde", "Créer une sauvegarde"],
    restore: ["Restaurer", "Restaurer", "Restaurer"],
    restoreAndRestart: ["Restaurer et exiger redémarrage", "Restaurer et exiger redémarrage", "Restaurer et exiger redémarrage"],
  },
  messages: {
    restartRequired: ["Restauration terminée. Redémarrez l’application avant toute opération.", "Restauration terminée. Redémarrez l’application avant toute opération.", "Restauration terminée. Redémarrez l’application avant toute opération."],
    recoveryMode: ["Mode récupération actif. Seule une restauration depuis backup disque est autorisée.", "Mode récupération actif. Seule une restauration depuis backup disque est autorisée.", "Mode récupération actif. Seule une restauration depuis backup disque est autorisée."],
    localDatabaseUnavailable: ["Base locale indisponible.", "Base locale indisponible.", "Base locale indisponible."],
  },
  health: {
    title: ["État des sauvegardes", "État des sauvegardes", "État des sauvegardes"],
    lastValid: ["Dernier backup valide", "Dernier backup valide", "Dernier backup valide"],
    health: ["Santé", "Santé", "Santé"],
    recentError: ["Erreur récente : {message}", "Erreur récente : {message}", "Erreur récente : {message}"],
    noError: ["Aucune erreur détectée dans l’historique chargé", "Aucune erreur détectée dans l’historique chargé", "Aucune erreur détectée dans l’historique chargé"],
    detectedOnDisk: ["Détectés sur disque", "Détectés sur disque", "Détectés sur disque"],
  },
  restore: {
    title: ["Avant de restaurer", "Avant de restaurer", "Avant de restaurer"],
    confirmTitle: ["Confirmer la restauration", "Confirmer la restauration", "Confirmer la restauration"],
    selectedBackup: ["Backup sélectionné", "Backup sélectionné", "Backup sélectionné"],
    typeRestore: ["Tapez RESTAURER", "Type RESTORE", "Escreva RESTAURAR"],
    confirmationKeyword: ["RESTAURER", "RESTORE", "RESTAURAR"],
    optional: ["Optionnel", "Optionnel", "Optionnel"],
    ruleCashDay: ["Impossible si une journée caisse est ouverte.", "Impossible si une journée caisse est ouverte.", "Impossible si une journée caisse est ouverte."],
    ruleConfirm: ["Le backend exige la saisie exacte de", "Backend requires the exact input", "O backend exige a introdução exata de"],
    rulePreBackup: ["Un backup pré-restauration est créé et reste détectable sur disque.", "Un backup pré-restauration est créé et reste détectable sur disque.", "Un backup pré-restauration est créé et reste détectable sur disque."],
  },
  history: {
    title: ["Historique des backups", "Historique des backups", "Historique des backups"],
    emptyDescription: ["Créez une sauvegarde locale avant toute opération sensible.", "Créez une sauvegarde locale avant toute opération sensible.", "Créez une sauvegarde locale avant toute opération sensible."],
    detected: ["détecté", "détecté", "détecté"],
  },
  location: {
    local: ["Dossier local", "Local folder", "Pasta local"],
    sameDisk: ["Dossier local (même disque)", "Local folder (same drive)", "Pasta local (mesma unidade)"],
  },
  source: {
    MANUAL: ["Manuel", "Manuel", "Manuel"],
    AUTOMATIC: ["Automatique", "Automatique", "Automatique"],
    PRE_RESTORE: ["Pré-restore", "Pré-restore", "Pré-restore"],
    UNKNOWN: ["Ancien", "Ancien", "Ancien"],
  },
  status: {
    CREATED: ["Créé", "Créé", "Créé"],
    RESTORED: ["Restauré", "Restauré", "Restauré"],
    FAILED: ["Échec", "Échec", "Échec"],
  },
  integrity: {
    OK: ["OK", "OK", "OK"],
    FAILED: ["Échec", "Échec", "Échec"],
    UNKNOWN: ["Inconnue", "Inconnue", "Inconnue"],
  },
  toasts: {
    created: ["Backup créé et vérifié.", "Backup créé et vérifié.", "Backup créé et vérifié."],
    restored: ["Backup restauré. Redémarrage requis.", "Backup restauré. Redémarrage requis.", "Backup restauré. Redémarrage requis."],
  },
} as const satisfies TextTree;
