/** What the service writes about a backup, and the backup screen recognises in order to translate it. */
export const backupTexts = {
  localLocation: "Dossier local",
  sameDiskLocation: "Dossier local (même disque)",
  sameDiskWarning: "Backup stocké sur le même disque que la base locale.",
  received: "Backup reçu depuis API Cloud.",
  /** The name of the package follows. */
  restoredFrom: "Restauré depuis ",
} as const;
