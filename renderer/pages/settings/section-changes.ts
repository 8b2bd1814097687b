// Which settings belong to which section: what makes it dirty, what cancelling puts back, and what saving sends.
import type { ReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import type { EditableSettings, SettingsDetail } from "../../../shared/settings/settings.ts";
import { isSameValue } from "../../shell/same-value.ts";
import type { SectionId } from "./sections.ts";

type Field = keyof EditableSettings;

/** The receipt document is shared by two sections, and the display language has a save of its own. */
const sectionFields: Record<SectionId, readonly Field[]> = {
  general: ["companyName", "phone", "address", "currency"],
  receipt: ["logoPath", "receiptFooterMessage", "showCashierOnReceipt", "showTaxOnReceipt"],
  print: ["defaultPrinter", "peripheralConfig"],
  pos: ["posProductTilesEnabled"],
  payments: ["paymentQuickAmountsCents", "enabledPaymentMethods", "mobileMoneyConfig"],
  interface: [
    "touchKeyboardEnabled",
    "touchKeyboardLayout",
    "autoHideSidebarRoutes",
    "sessionIdleTimeoutMinutes",
    "sessionAbsoluteTimeoutMinutes",
  ],
  backup: ["backupEnabled"],
  apiCloud: [],
  updates: [],
  advanced: [],
};

/** The target with one section taken from the source. */
export function applySectionSnapshot(
  target: SettingsDetail,
  source: SettingsDetail,
  section: SectionId,
): SettingsDetail {
  return {
    ...target,
    ...pick(source, sectionFields[section]),
    receiptConfig: withReceiptPart(target.receiptConfig, source.receiptConfig, section),
  };
}

/** The general section owns the contact details of the receipt's identity, and the receipt section the rest. */
function withReceiptPart(target: ReceiptConfig, source: ReceiptConfig, section: SectionId): ReceiptConfig {
  if (section === "general") {
    const { headerMessage, thankYouMessage } = target.identity;
    return { ...target, identity: { ...source.identity, headerMessage, thankYouMessage } };
  }
  if (section === "receipt") {
    const { headerMessage, thankYouMessage } = source.identity;
    return { ...source, identity: { ...target.identity, headerMessage, thankYouMessage } };
  }
  return target;
}

/** Only what has changed, because the service asks for the permission of every setting that differs. */
export function changedSectionPayload(
  draft: SettingsDetail,
  saved: SettingsDetail,
  section: SectionId,
): Partial<EditableSettings> {
  const isolated = applySectionSnapshot(saved, draft, section);
  const fields: Field[] = [...sectionFields[section], "receiptConfig"];
  return pick(
    isolated,
    fields.filter((field) => !isSameValue(isolated[field], saved[field])),
  );
}

export const isSectionDirty = (draft: SettingsDetail, saved: SettingsDetail, section: SectionId): boolean =>
  Object.keys(changedSectionPayload(draft, saved, section)).length > 0;

/** The test receipt is printed from the saved settings, so it would not show these changes. */
export function printerTestNeedsSave(draft: SettingsDetail, saved: SettingsDetail): boolean {
  return (
    !isSameValue(printingOf(draft), printingOf(saved)) ||
    isSectionDirty(draft, saved, "receipt") ||
    isSectionDirty(draft, saved, "general")
  );
}

function printingOf({ defaultPrinter, peripheralConfig: { printer }, displayLanguage, taxMode }: SettingsDetail) {
  return [defaultPrinter, printer.mode, printer.receipt58Profile, displayLanguage, taxMode];
}

const pick = (settings: SettingsDetail, fields: readonly Field[]): Partial<EditableSettings> =>
  Object.fromEntries(fields.map((field) => [field, settings[field]]));
