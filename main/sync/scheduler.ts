export function stopCloudSyncScheduler(): void {}

/** Resolves when no run is in progress. A restore stops the scheduler and then waits here. */
export async function waitForCloudSyncRun(): Promise<void> {}

export async function restartCloudSyncScheduler(): Promise<void> {}

export async function triggerCloudSyncSoon(): Promise<void> {}
