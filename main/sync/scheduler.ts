export function stopCloudSyncScheduler(): void {}

export async function restartCloudSyncScheduler(): Promise<void> {}

export async function triggerCloudSyncSoon(): Promise<void> {}
