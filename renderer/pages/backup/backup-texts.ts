// The service describes backups in French. These functions put what it says into the reader's language.
import { backupTexts } from "../../../shared/backups/texts.ts";
import { type Language, translate } from "../../../shared/translations/index.ts";
import { errorMessage, serviceSentence } from "../../shell/errors.ts";
import type { ReplyOf } from "../../shell/service.ts";

/**
 * One element of the list reply, so it follows the service's own type.
 */
export type Backup = ReplyOf<"backup:list">[number];

export function backupLocationLabel(
  { locationLabel, detectedOnDisk }: Pick<Backup, "locationLabel" | "detectedOnDisk">,
  language: Language,
): string {
  // A backup found on disk gets a suffix after " · "; any other shows the place alone.
  const place = placeLabel(locationLabel, language);
  return detectedOnDisk ? `${place} · ${translate(language, "backup.history.detected")}` : place;
}

/**
 * Known places are matched by the exact shared text, so the service and this function must use the
 * same constants. Any other label goes through `serviceSentence`.
 */
function placeLabel(label: string, language: Language): string {
  if (label === backupTexts.sameDiskLocation) return translate(language, "backup.location.sameDisk");
  return label === backupTexts.localLocation ? translate(language, "backup.location.local") : serviceSentence(label);
}

/**
 * A missing or empty message becomes "-". For a French reader the two special cases are skipped,
 * as those texts are already in French.
 */
export function localizedRecordMessage(message: string | null, language: Language): string {
  if (!message) return "-";
  if (language !== "fr" && message === backupTexts.sameDiskWarning)
    return translate(language, "backup.location.sameDisk");
  // Just the prefix is translated; whatever follows it is carried over unchanged.
  if (language !== "fr" && message.startsWith(backupTexts.restoredFrom)) {
    return `${translate(language, "backup.status.RESTORED")} · ${message.slice(backupTexts.restoredFrom.length)}`;
  }
  return errorMessage(new Error(message), language);
}
