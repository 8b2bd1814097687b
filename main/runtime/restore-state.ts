// After a restore, and in recovery mode, the service refuses all but a few harmless requests.
import { AppError } from "./errors.ts";

let restartRequired = false;
let recoveryReason: string | null = null;

export interface RequestAllowance {
  allowDuringRestart?: boolean;
  allowDuringRecovery?: boolean;
}

export function assertBackupIpcAllowed(allowance: RequestAllowance): void {
  if (recoveryReason !== null && !allowance.allowDuringRecovery) {
    throw new AppError(
      "APP_RECOVERY_MODE",
      "Mode récupération actif. Seule la restauration depuis backup disque est autorisée.",
    );
  }
  if (restartRequired && !allowance.allowDuringRestart) {
    throw new AppError(
      "APP_RESTART_REQUIRED",
      "L’application doit être redémarrée après restauration avant toute nouvelle opération.",
    );
  }
}

export const isRestartRequiredAfterRestore = (): boolean => restartRequired;
export const getRecoveryModeReason = (): string | null => recoveryReason;

export function markRestartRequiredAfterRestore(): void {
  restartRequired = true;
}

/** For tests, which restart the service without starting a new process. */
export function resetRestoreState(): void {
  restartRequired = false;
  recoveryReason = null;
}

export function clearBackupRecoveryMode(): void {
  recoveryReason = null;
}

/** Nothing in the service turns recovery mode on yet. */
export function enterBackupRecoveryMode(reason: string): void {
  recoveryReason = reason;
}
