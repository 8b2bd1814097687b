import type { Translate } from "../../../../shared/translations/index.ts";
import type { Installation } from "../records.ts";

export const shownName = ({ name }: Installation, t: Translate): string => name || t("users.cloudDevices.unnamed");

/** Inside a sentence, the id tells an installation without a name from the others. */
export const nameInSentence = ({ name, deviceId }: Installation): string => name || deviceId;

export const methodLabel = ({ activationMethod }: Installation, t: Translate): string =>
  t(`users.cloudDevices.methods.${activationMethod}`);

export const statusLabel = ({ status }: Installation, t: Translate): string =>
  t(`users.cloudDevices.statuses.${status}`);
