/*
 * Turns a restore request into checked values stamped with the time it was read, and supplies the
 * error for a wrong confirmation. Only a bad backupId fails the parse; the other fields fall back
 * to a default.
 */
import { z } from "zod";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";

const textOrEmpty = z.string().catch("");
/**
 * The length limit applies before trimming, the minimum after it, so an id of blanks is refused.
 */
const requestSchema = z.object({
  backupId: z.string().max(120).trim().min(1),
  /** Not trimmed: it must match exactly. */
  confirmationText: textOrEmpty,
  dataLossConfirmationText: textOrEmpty,
  reason: z.string().trim().nullable().catch(null),
});

export interface RestoreRequest {
  backupId: string;
  confirmationText: string;
  reason?: string | null;
}

export function readRestoreRequest(request: RestoreRequest) {
  const parsed = requestSchema.safeParse(request);
  if (!parsed.success) throw new AppError("BACKUP_INVALID", "Backup introuvable.");
  return { ...parsed.data, requestedAt: now().toISOString() };
}
export type ReadRestoreRequest = ReturnType<typeof readRestoreRequest>;

export const refuseConfirmation = (): never => {
  throw new AppError("BACKUP_CONFIRMATION_REQUIRED", "Confirmation de restauration invalide.");
};
