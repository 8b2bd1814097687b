/**
 * Both functions resolve at once and have no effect.
 */
export async function runAutomaticBackupIfNeeded(): Promise<void> {}

export async function startAutomaticBackupScheduler(): Promise<void> {}
