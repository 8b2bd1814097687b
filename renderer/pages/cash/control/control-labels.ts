// A stored value that this version doesn't know reads as the last of its list.
import { storedKey, type TextGroup, type Translate } from "../../../../shared/translations/index.ts";
import type { CashDrawerEventView } from "../records.ts";

const labelIn = (group: TextGroup, otherwise: string) => (value: string, t: Translate) =>
  t(storedKey(group, value, otherwise));

export const operationTypeLabel = labelIn("cashControl.operationType", "CORRECTION");
export const operationStatusLabel = labelIn("cashControl.operationStatus", "CANCELLED");
export const directionLabel = labelIn("cashControl.direction", "NONE");
export const drawerReasonLabel = labelIn("cashControl.drawerReason", "OTHER");
/** An opening after a sale has no reason of its own. */
export const drawerOccasionLabel = (
  { reason, isAutomatic }: Pick<CashDrawerEventView, "reason" | "isAutomatic">,
  t: Translate,
): string => drawerReasonLabel(isAutomatic ? "AUTOMATIC" : reason, t);
export const hardwareStatusLabel = labelIn("cashControl.hardwareStatus", "SIMULATED");
