// A conflict in the operator's words.
import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import type { SyncConflict } from "../records.ts";

const subjects: Readonly<Record<string, LabelKey>> = {
  CATALOG_SNAPSHOT_V1: "apiCloud.conflicts.subjects.catalog",
  TAXES_SNAPSHOT_V1: "apiCloud.conflicts.subjects.taxes",
  PROMOTIONS_SNAPSHOT_V1: "apiCloud.conflicts.subjects.promotions",
  USERS_RBAC_SNAPSHOT_V1: "apiCloud.conflicts.subjects.access",
  STORE_SETTINGS_SNAPSHOT_V1: "apiCloud.conflicts.subjects.settings",
};

export const conflictSubject = ({ eventType }: SyncConflict): LabelKey =>
  subjects[eventType] ?? "apiCloud.conflicts.subjects.generic";

export function conflictReasonText(conflict: SyncConflict, t: Translate): string {
  if (conflict.conflictReason === "IDEMPOTENCY_KEY_REUSED") return t("apiCloud.conflicts.idempotencyConflict");
  return t("apiCloud.conflicts.versionConflict", {
    localVersion: conflict.baseAggregateVersion ?? "?",
    cloudVersion: conflict.currentAggregateVersion ?? "?",
  });
}

const differenceKinds = [
  ["LOCAL_ONLY", "localOnly"],
  ["REMOTE_ONLY", "remoteOnly"],
  ["CHANGED", "changed"],
] as const;

/** The counts are complete, but the service names only the first few differences. */
export function differenceLines(comparison: SyncConflict["comparison"], t: Translate): string[] {
  const lines = differenceKinds.flatMap(([kind, key]) => {
    const count = comparison[`${key}Count`];
    const names = comparison.differences
      .filter((difference) => difference.kind === kind)
      .map(({ name }) => name || t("apiCloud.conflicts.unnamedItem"));
    return count > 0 ? t(`apiCloud.conflicts.${key}`, { count, items: names.join(", ") }) : [];
  });
  const unnamed = comparison.differenceCount - comparison.differences.length;
  return unnamed > 0 ? [...lines, t("apiCloud.conflicts.moreDifferences", { count: unnamed })] : lines;
}
