// A stored value that this version doesn't know reads as the last of its list.
import { storedKey, type TextGroup, type Translate } from "../../../../shared/translations/index.ts";

const labelIn = (group: TextGroup, otherwise: string) => (value: string, t: Translate) =>
  t(storedKey(group, value, otherwise));

export const operationTypeLabel = labelIn("cashControl.operationType", "CORRECTION");
export const operationStatusLabel = labelIn("cashControl.operationStatus", "CANCELLED");
export const directionLabel = labelIn("cashControl.direction", "NONE");
export const drawerReasonLabel = labelIn("cashControl.drawerReason", "OTHER");
export const hardwareStatusLabel = labelIn("cashControl.hardwareStatus", "SIMULATED");
