/*
 * Covers the backup screen from creating a local copy to restoring one, including the warnings
 * around a restore. The restore texts follow the user's path: the rules to know beforehand, the
 * selected backup, the word to type, then the notice that a restart is needed. The source, status
 * and integrity groups are keyed by upper-case codes and describe three separate aspects of one
 * backup. All texts are French, English and Portuguese triples.
 */
import type { TextTree } from "../text.ts";

/**
 * The word to type depends on the language: RESTAURER, RESTORE or RESTAURAR. It stands in both
 * confirmationKeyword and typeRestore, so the two must change together, and the code that compares
 * the input has to expect the same word. ruleConfirm has no full stop because the keyword follows
 * it: "To confirm, type RESTORE". The same code can be worded differently by group: UNKNOWN is
 * "Old" as a source but "Unknown" as an integrity result, so look it up in the right group.
 * Portuguese labels such as "Criada" are feminine to agree with "cópia". lastFailed states the
 * problem and tryAgain gives the next step.
 */
export const backup = {
  page: {
    eyebrow: ["Données locales", "Local data", "Dados locais"],
    title: ["Sauvegarde et restauration", "Backup and restore", "Cópia de segurança e restauro"],
    description: ["Sauvegardes locales vérifiées par manifest, checksum et contrôle SQLite.", "Local backups, each one checked for errors.", "Cópias locais, cada uma verificada: ficheiros completos e base de dados íntegra."],
  },
  actions: {
    create: ["Créer une sauvegarde", "Create backup", "Criar uma cópia"],
    restore: ["Restaurer", "Restore", "Restaurar"],
    restoreAndRestart: ["Restaurer et exiger redémarrage", "Restore, then restart", "Restaurar (exige reiniciar)"],
  },
  messages: {
    restartRequired: ["Restauration terminée. Redémarrez l’application avant toute opération.", "Restore complete. Restart the application before doing anything else.", "Restauro concluído. Reinicie a aplicação antes de qualquer operação."],
    recoveryMode: ["Mode récupération actif. Seule une restauration depuis backup disque est autorisée.", "Recovery mode is on. You can only restore a backup from disk.", "Modo de recuperação ativo. Só é permitido restaurar uma cópia de segurança do disco."],
    lastFailed: ["La dernière sauvegarde a échoué.", "The last backup failed.", "A última cópia de segurança falhou."],
    tryAgain: ["Créez une nouvelle sauvegarde. Si elle échoue aussi, contactez l’assistance.", "Create a new backup. If that fails too, contact support.", "Crie uma nova cópia. Se também falhar, contacte o suporte."],
    localDatabaseUnavailable: ["Base locale indisponible.", "Local database not available.", "Base de dados local indisponível."],
  },
  health: {
    title: ["État des sauvegardes", "Backup status", "Estado das cópias de segurança"],
    lastValid: ["Dernière sauvegarde valide", "Last valid backup", "Última cópia válida"],
    health: ["Santé", "Health", "Situação"],
    recentError: ["Erreur récente : {message}", "Recent error: {message}", "Erro recente: {message}"],
    noError: ["Aucune erreur détectée dans l’historique chargé", "No errors found in the history loaded", "Nenhum erro detetado no histórico carregado"],
    detectedOnDisk: ["Détectées sur le disque", "Found on disk", "Detetadas no disco"],
  },
  restore: {
    title: ["Avant de restaurer", "Before you restore", "Antes de restaurar"],
    confirmTitle: ["Confirmer la restauration", "Confirm restore", "Confirmar o restauro"],
    selectedBackup: ["Sauvegarde sélectionnée", "Selected backup", "Cópia selecionada"],
    typeRestore: ["Tapez RESTAURER", "Type RESTORE", "Escreva RESTAURAR"],
    confirmationKeyword: ["RESTAURER", "RESTORE", "RESTAURAR"],
    optional: ["Optionnel", "Optional", "Opcional"],
    ruleCashDay: ["Impossible si une journée caisse est ouverte.", "Not possible while a cash day is open.", "Impossível com um dia de caixa aberto."],
    ruleConfirm: ["Le backend exige la saisie exacte de", "To confirm, type", "Para confirmar, escreva exatamente"],
    rulePreBackup: ["Un backup pré-restauration est créé et reste détectable sur disque.", "A backup is made before the restore and can still be found on disk.", "É criada uma cópia antes do restauro, que continua detetável no disco."],
  },
  history: {
    title: ["Historique des sauvegardes", "Backup history", "Histórico das cópias de segurança"],
    emptyDescription: ["Créez une sauvegarde locale avant toute opération sensible.", "Create a local backup before any sensitive operation.", "Crie uma cópia local antes de qualquer operação sensível."],
    detected: ["détecté", "found", "detetada"],
  },
  location: {
    local: ["Dossier local", "Local folder", "Pasta local"],
    sameDisk: ["Dossier local (même disque)", "Local folder (same drive)", "Pasta local (mesma unidade)"],
  },
  source: {
    MANUAL: ["Manuel", "Manual", "Manual"],
    AUTOMATIC: ["Automatique", "Automatic", "Automática"],
    PRE_RESTORE: ["Pré-restore", "Before restore", "Antes do restauro"],
    UNKNOWN: ["Ancien", "Old", "Antiga"],
  },
  status: {
    CREATED: ["Créé", "Created", "Criada"],
    RESTORED: ["Restauré", "Restored", "Restaurada"],
    FAILED: ["Échec", "Failed", "Falhou"],
  },
  integrity: {
    OK: ["OK", "OK", "OK"],
    FAILED: ["Échec", "Failed", "Falhou"],
    UNKNOWN: ["Inconnue", "Unknown", "Desconhecida"],
  },
  toasts: {
    created: ["Backup créé et vérifié.", "Backup created and verified.", "Cópia de segurança criada e verificada."],
    restored: ["Backup restauré. Redémarrage requis.", "Backup restored. Restart needed.", "Cópia de segurança restaurada. É necessário reiniciar."],
  },
} as const satisfies TextTree;
