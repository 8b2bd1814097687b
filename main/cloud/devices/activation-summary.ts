// What became of the activation codes of one device.
import { type CodeRow, effectiveActivationStatus } from "../activation/code-rules.ts";

type ActivationState = "AVAILABLE" | "USED" | "REVOKED" | "EXPIRED" | "NONE";

/** `confirmedIds` are the codes whose revocation the cloud has just confirmed. */
export function summarizeActivation(codes: readonly CodeRow[], confirmedIds: readonly string[], at: Date) {
  const byStatus = Object.groupBy(codes, (code) => effectiveActivationStatus(code, at));
  const { ACTIVE: available = [], USED: used = [], REVOKED: revoked = [], EXPIRED: expired = [] } = byStatus;
  const precedence: [ActivationState, CodeRow[]][] = [
    ["AVAILABLE", available],
    ["USED", used],
    ["REVOKED", revoked],
    ["EXPIRED", expired],
  ];
  return {
    state: precedence.find(([, ofState]) => ofState.length > 0)?.[0] ?? "NONE",
    available: available.length,
    used: used.length,
    expired: expired.length,
    revoked: revoked.length,
    lastUsedAt: sortedTimes(used, "usedAt").at(-1) ?? null,
    nextExpiryAt: sortedTimes(available, "expiresAt")[0] ?? null,
    hasNonExpiringCode: available.some(({ expiresAt }) => expiresAt === null),
    cloudRevocationConfirmed:
      available.length === 0 && revoked.length > 0 && revoked.every(({ id }) => confirmedIds.includes(id)),
  };
}

const sortedTimes = (codes: readonly CodeRow[], field: "usedAt" | "expiresAt"): Date[] =>
  codes.flatMap((code) => code[field] ?? []).sort((a, b) => a.getTime() - b.getTime());
