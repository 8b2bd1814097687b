/*
 * Finds the first problem in what a section is about to save and names the control and the message
 * for it. It works on the section's own changes laid over the saved settings, so edits pending in
 * other sections play no part. Plain fields are checked when they are in the payload; the receipt
 * and peripheral documents are sent whole, so their parts need a closer look at what differs.
 */
import { isSupportedCurrencyCode } from "../../../shared/settings/currencies.ts";
import { shouldPrintReceiptSilently } from "../../../shared/settings/peripheral-config.ts";
import { maxLogoPathLength, maxQuickAmounts, type SettingsDetail } from "../../../shared/settings/settings.ts";
import { settingsUpdateRequiredPermissions } from "../../../shared/settings/settings-permissions.ts";
import type { LabelKey } from "../../../shared/translations/index.ts";
import { applySectionSnapshot, changedSectionPayload } from "./section-changes.ts";
import type { SectionId } from "./sections.ts";

interface SettingsProblem {
  /** The `name` of the control that has to be corrected. */
  field: string;
  key: LabelKey;
}

const emailPattern = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
const websitePattern = /^(https?:\/\/)?[^\s.]+\.\S+$/i;

/** The first problem with what the section has changed. A wrong value that is already saved blocks nothing. */
export function settingsSectionValidationError(
  draft: SettingsDetail,
  saved: SettingsDetail,
  section: SectionId,
): SettingsProblem | null {
  const changed = changedSectionPayload(draft, saved, section);
  // The permissions a change needs show which part of the peripheral document differs, which
  // `changed` alone cannot tell.
  const needed = settingsUpdateRequiredPermissions(saved, changed);
  const { receiptConfig, defaultPrinter, peripheralConfig } = applySectionSnapshot(saved, draft, section);
  const { printer, cashDrawer } = peripheralConfig;

  function isNewAndMalformed(name: "email" | "website", pattern: RegExp) {
    const text = receiptConfig.identity[name];
    // A changed header message puts the whole receipt document in the payload, so each address is
    // compared with its own saved text. Null means none was given and passes.
    return text !== null && text !== saved.receiptConfig.identity[name] && !pattern.test(text);
  }

  if (changed.companyName?.trim() === "") return { field: "companyName", key: "settings.validation.companyRequired" };
  if (changed.currency !== undefined && !isSupportedCurrencyCode(changed.currency)) {
    return { field: "currency", key: "settings.validation.unsupportedCurrency" };
  }
  if (isNewAndMalformed("email", emailPattern)) return { field: "email", key: "settings.validation.invalidEmail" };
  if (isNewAndMalformed("website", websitePattern)) {
    return { field: "website", key: "settings.validation.invalidWebsite" };
  }
  if (/^\s*https?:\/\//i.test(changed.logoPath ?? ""))
    return { field: "logoPath", key: "settings.validation.localLogo" };
  if ((changed.logoPath?.trim().length ?? 0) > maxLogoPathLength) {
    return { field: "logoPath", key: "settings.validation.longLogo" };
  }

  const printsThroughDialog = !shouldPrintReceiptSilently(defaultPrinter, printer);
  // Automatic printing cannot wait for a dialog, so it is refused unless the printer settings
  // allow silent printing. The problem points at the mode, not at the automatic-printing box.
  if (needed.includes("settings.peripherals.printer.update") && printer.autoPrintReceipt && printsThroughDialog) {
    return { field: "mode", key: "settings.validation.autoPrintRequiresSilent" };
  }
  // Skipped when the cash drawer is unchanged, so an incomplete drawer that is already saved does
  // not block a printer change.
  if (needed.includes("settings.peripherals.cash_drawer.update")) {
    if (cashDrawer.autoOpenAfterCashSale && cashDrawer.driver === "DISABLED") {
      return { field: "driver", key: "settings.validation.autoDrawerRequiresDriver" };
    }
    if (cashDrawer.driver === "NETWORK_ESC_POS" && cashDrawer.networkHost === null) {
      return { field: "networkHost", key: "settings.validation.drawerHostRequired" };
    }
  }

  // An unchanged list is undefined here, which is not equal to 0, so just a list that was emptied
  // is refused.
  if (changed.paymentQuickAmountsCents?.length === 0) {
    return { field: "quickAmount", key: "settings.validation.quickAmountRequired" };
  }
  // Two people may each have added the last one.
  if ((changed.paymentQuickAmountsCents?.length ?? 0) > maxQuickAmounts) {
    return { field: "quickAmount", key: "settings.validation.quickAmountMaximum" };
  }
  if (changed.enabledPaymentMethods?.length === 0) {
    return { field: "enabledPaymentMethods", key: "settings.validation.paymentMethodRequired" };
  }
  return null;
}
