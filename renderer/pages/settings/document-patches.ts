// Changes of the receipt and peripheral documents, with the settings that have to follow them.

import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { normalizePeripheralConfig, type PeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import {
  defaultReceiptConfig,
  normalizeReceiptConfig,
  type ReceiptConfig,
} from "../../../shared/settings/receipt-config.ts";
import type { EditableSettings } from "../../../shared/settings/settings.ts";
import type { Can } from "../../shell/contexts/auth.tsx";

type Patch = Partial<EditableSettings>;

/** New values for some members of a document. They may be raw input: the document's normalizer reads them. */
type DocumentChanges<Document> = {
  [Group in keyof Document]?: { [Name in keyof Document[Group]]?: unknown };
};

function merged<Document extends object>(document: Document, changes: DocumentChanges<Document>): unknown {
  const groups = Object.keys(document) as (keyof Document)[];
  return Object.fromEntries(groups.map((group) => [group, { ...document[group], ...changes[group] }]));
}

export function receiptPatch(draft: EditableSettings, changes: DocumentChanges<ReceiptConfig>): Patch {
  const receiptConfig = normalizeReceiptConfig(merged(draft.receiptConfig, changes));
  if (!changes.content) return { receiptConfig };
  const { showCashier, showTaxDetails } = receiptConfig.content;
  return { receiptConfig, showCashierOnReceipt: showCashier, showTaxOnReceipt: showTaxDetails };
}

const { identity, appearance, content, scannableCode } = defaultReceiptConfig;
const receiptDefaults: readonly [PermissionKey, DocumentChanges<ReceiptConfig>][] = [
  ["settings.receipt.appearance.update", { appearance }],
  ["settings.receipt.content.update", { content }],
  ["settings.receipt.scannable_code.update", { scannableCode }],
  [
    "settings.receipt.messages.update",
    { identity: { headerMessage: identity.headerMessage, thankYouMessage: identity.thankYouMessage } },
  ],
];

/** Resets the parts of the receipt that the user may edit; null when there is none. The logo and the footer stay. */
export function receiptDefaultsPatch(draft: EditableSettings, canEdit: Can): Patch | null {
  const allowed = receiptDefaults.filter(([key]) => canEdit(key)).map(([, changes]) => changes);
  return allowed.length === 0 ? null : receiptPatch(draft, Object.assign({}, ...allowed));
}

export function peripheralPatch(draft: EditableSettings, changes: DocumentChanges<PeripheralConfig>): Patch {
  const peripheralConfig = normalizePeripheralConfig(merged(draft.peripheralConfig, changes));
  if (changes.printer?.mode === "SYSTEM_DIALOG") peripheralConfig.printer.autoPrintReceipt = false;
  if (changes.cashDrawer?.driver === "DISABLED") peripheralConfig.cashDrawer.autoOpenAfterCashSale = false;
  return { peripheralConfig };
}

/** A chosen printer prints directly. Going back to the system's default printer leaves it so. */
export function receiptPrinterPatch(draft: EditableSettings, name: string): Patch {
  if (name === "") return { defaultPrinter: null };
  return { defaultPrinter: name, ...peripheralPatch(draft, { printer: { mode: "SYSTEM_SILENT" } }) };
}
