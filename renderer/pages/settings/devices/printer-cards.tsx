/*
 * Lets the user choose the printers for receipts and labels and shows the state of each choice.
 * Both cards write to the same settings draft and read one shared list of system printers, so
 * refreshing in one card updates the other. The receipt card also decides between direct printing
 * and the system dialog, and offers a test once the relevant settings are saved. In both cards a
 * null name stands for the system's default printer, which the select field represents as an empty
 * value.
 */
import { Printer, RefreshCw } from "lucide-react";
import type { ComponentProps } from "react";
import { getPrinterStatusDiagnostics } from "../../../../shared/printing/printer-status.ts";
import { shouldPrintReceiptSilently } from "../../../../shared/settings/peripheral-config.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeMode } from "../../../shell/contexts/runtime-mode.tsx";
import { Button, Card, Check, SelectField } from "../../../shell/kit/index.ts";
import { peripheralPatch, receiptPrinterPatch } from "../document-patches.ts";
import { printerTestNeedsSave } from "../section-changes.ts";
import styles from "../settings.module.css";
import { StatusTile } from "../status-tile.tsx";
import type { SettingsEditor } from "../use-settings-editor.ts";
import type { Devices } from "./use-devices.ts";

interface PrinterCardProps {
  editor: SettingsEditor;
  devices: Devices;
}

export function ReceiptPrinterCard({ editor, devices }: PrinterCardProps) {
  const { t } = useI18n();
  // Changes the wording in this card, not which controls can be used.
  const { isTraining } = useRuntimeMode();
  const { draft, failure } = editor;
  const { printer } = draft.peripheralConfig;
  const isLocked = editor.isLocked("settings.peripherals.printer.update");
  // Worked out from the chosen printer and the printer settings together. The mode field shows
  // this result and not the stored mode, so it tells what will really happen.
  const isDirect = shouldPrintReceiptSilently(draft.defaultPrinter, printer);
  // Compares the draft with the saved settings, and holds back the test as long as they differ in
  // what matters to it.
  const needsSave = printerTestNeedsSave(draft, editor.saved);

  // Clears the error mark of the mode field before any change made here, including one of the
  // receipt profile or of automatic printing. The name of the receipt printer does not pass
  // through here, because it lies in the draft itself and not in the printer configuration.
  function change(changes: Partial<Record<keyof typeof printer, unknown>>) {
    failure.unmark("mode");
    editor.change(peripheralPatch(draft, { printer: changes }));
  }

  // The mode can be chosen only while no printer is named. Automatic printing needs direct
  // printing, so its checkbox is disabled otherwise but still shows the stored value.
  return (
    <Card
      heading={t("settings.devices.printerTitle")}
      description={t(
        isTraining ? "settings.devices.trainingPrinterDescription" : "settings.devices.printerDescription",
      )}
    >
      <div className="stack">
        <div className="form-grid three">
          <PrinterSelect
            label={t("settings.devices.printerName")}
            devices={devices}
            name="defaultPrinter"
            printer={draft.defaultPrinter}
            error={failure.errorOf("defaultPrinter")}
            disabled={isLocked}
            onName={(name) => editor.change(receiptPrinterPatch(draft, name))}
          />
          <SelectField
            label={t("settings.devices.printMode")}
            name="mode"
            value={isDirect ? "SYSTEM_SILENT" : "SYSTEM_DIALOG"}
            error={failure.errorOf("mode")}
            disabled={isLocked || draft.defaultPrinter !== null}
            onValue={(mode) => change({ mode })}
          >
            <option value="SYSTEM_DIALOG">{t("settings.devices.printModeDialog")}</option>
            <option value="SYSTEM_SILENT">{t("settings.devices.printModeSilent")}</option>
          </SelectField>
          <SelectField
            label={t("settings.devices.receipt58Profile")}
            hint={t("settings.devices.receipt58ProfileHint")}
            value={printer.receipt58Profile}
            disabled={isLocked}
            onValue={(receipt58Profile) => change({ receipt58Profile })}
          >
            <option value="STANDARD">{t("settings.devices.receipt58Standard")}</option>
            <option value="NARROW_48MM">{t("settings.devices.receipt58Narrow")}</option>
          </SelectField>
        </div>
        <Check
          label={t(isTraining ? "settings.devices.trainingAutoPrint" : "settings.devices.autoPrint")}
          hint={t(
            isTraining ? "settings.devices.trainingAutoPrintDescription" : "settings.devices.autoPrintDescription",
          )}
          checked={printer.autoPrintReceipt}
          disabled={isLocked || !isDirect}
          onCheck={(autoPrintReceipt) => change({ autoPrintReceipt })}
        />
        <div className={styles.statusRow}>
          <ReceiptPrinterStatus devices={devices} name={draft.defaultPrinter} isDirect={isDirect} />
          <RefreshPrintersButton devices={devices} />
          <Button
            type="button"
            variant="secondary"
            icon={Printer}
            disabled={needsSave || editor.isLocked("settings.peripherals.printer.test")}
            loading={devices.printerTest.isBusy}
            onClick={devices.printerTest.run}
          >
            {t(isTraining ? "settings.devices.trainingPrintTest" : "settings.devices.printTest")}
          </Button>
        </div>
        {needsSave && (
          <p role="status" className="small watch">
            {t("settings.devices.saveBeforePrinterTest")}
          </p>
        )}
      </div>
    </Card>
  );
}

function ReceiptPrinterStatus({
  devices,
  name,
  isDirect,
}: {
  devices: Devices;
  /**
   * Null when the system's default printer is used.
   */
  name: string | null;
  isDirect: boolean;
}) {
  const { t } = useI18n();
  // With a null name, the printer that the system marks as default is looked up: of "A" and the
  // default "B", the state of "B" is shown. A named printer that is not in the list gives no match
  // and therefore no diagnostics.
  const used = devices.printers.find((printer) => (name === null ? printer.isDefault : printer.name === name));
  const diagnostics = used ? getPrinterStatusDiagnostics(used.status) : [];
  const withoutPrinter = t(isDirect ? "settings.devices.systemDirectChoice" : "settings.devices.systemChoice");
  // The result of a test comes first, then the printer's name, then a text for printing without a
  // named printer. Warnings have the role "status", so that screen readers announce them when they
  // appear; other diagnostics are plain text.
  return (
    <StatusTile
      label={t("settings.devices.state")}
      state={t(name === null ? "settings.devices.noForcedPrinter" : "settings.devices.printerConfigured")}
    >
      <span>{devices.printerTest.diagnostic ?? name ?? withoutPrinter}</span>
      {diagnostics.map(({ key, tone }) => (
        <span key={key} role={tone === "warn" ? "status" : undefined} className={tone === "warn" ? "watch" : "soft"}>
          {t(`settings.devices.printerStatus.${key}`)}
        </span>
      ))}
    </StatusTile>
  );
}

/**
 * Has a permission of its own, apart from the one for the receipt printer, so one card can be
 * locked while the other is open. There is no print mode or test here.
 */
export function LabelPrinterCard({ editor, devices }: PrinterCardProps) {
  const { t } = useI18n();
  const name = editor.draft.peripheralConfig.printer.labelPrinterName;
  // The patch names the label printer alone and is built on the current draft, which also holds
  // the receipt settings under the same printer key.
  return (
    <Card heading={t("settings.devices.labelPrinterTitle")} description={t("settings.devices.labelPrinterDescription")}>
      <div className="stack">
        <div className="form-grid three">
          <PrinterSelect
            label={t("settings.devices.labelPrinterName")}
            devices={devices}
            name="labelPrinterName"
            printer={name}
            error={editor.failure.errorOf("labelPrinterName")}
            disabled={editor.isLocked("settings.peripherals.label_printer.update")}
            onName={(labelPrinterName) =>
              editor.change(peripheralPatch(editor.draft, { printer: { labelPrinterName } }))
            }
          />
        </div>
        <div className={styles.statusRow}>
          <StatusTile
            label={t("settings.devices.state")}
            state={t(name === null ? "settings.devices.labelSystemDefault" : "settings.devices.labelPrinterConfigured")}
          >
            {name ?? t("settings.devices.labelPrinterIndependent")}
          </StatusTile>
          <RefreshPrintersButton devices={devices} />
        </div>
      </div>
    </Card>
  );
}

/**
 * Takes these properties from the select field itself, so their types follow it.
 */
interface PrinterSelectProps extends Pick<ComponentProps<typeof SelectField>, "name" | "label" | "error" | "disabled"> {
  devices: Devices;
  /** Null for the system's default printer, which is reported as the empty name. */
  printer: string | null;
  /**
   * Receives the value of the chosen option, which is the empty string for the system's default.
   */
  onName: (name: string) => void;
}

/** A stored printer that the system no longer lists stays chosen. */
function PrinterSelect({ devices, printer, disabled, onName, ...field }: PrinterSelectProps) {
  const { t } = useI18n();
  // With "Office" stored and just "Counter" listed, the choices are the default, "Office" marked
  // as not detected, and "Counter". Without the extra option the field would have a value that
  // matches none of its choices. An empty list, too, makes a stored printer count as missing.
  const isMissing = printer !== null && !devices.printers.some(({ name }) => name === printer);
  // An option cannot hold null, hence the empty string. The field is locked while printers are
  // being listed, as its choices may be about to change.
  return (
    <SelectField {...field} value={printer ?? ""} disabled={disabled || devices.isListingPrinters} onValue={onName}>
      <option value="">{t("settings.devices.systemDefault")}</option>
      {isMissing && <option value={printer}>{`${printer} · ${t("settings.devices.printerNotDetected")}`}</option>}
      {devices.printers.map(({ name, displayName, isDefault }) => (
        <option key={name} value={name}>
          {isDefault ? `${displayName} · ${t("settings.devices.defaultBadge")}` : displayName}
        </option>
      ))}
    </SelectField>
  );
}

/**
 * Appears in both cards with the same devices, so both buttons show the loading state during one
 * refresh.
 */
function RefreshPrintersButton({ devices }: { devices: Devices }) {
  const { t } = useI18n();
  return (
    <Button
      type="button"
      variant="secondary"
      icon={RefreshCw}
      loading={devices.isListingPrinters}
      onClick={devices.refreshPrinters}
    >
      {t("settings.devices.refreshPrinters")}
    </Button>
  );
}
