/*
 * Shows the scanner's settings and a field in which a scan can be tried. The settings are read
 * from the editor's draft, and changes go back to it as peripheral patches, so nothing is saved
 * from here. The trial field gathers characters in local state until its key handler meets a
 * submit key and judges them by the same draft. The verdict is handed to `test`, which the caller
 * owns, and comes back as the text of the status tile.
 */
import { type KeyboardEvent, useRef, useState } from "react";
import { peripheralLimits, scannerSubmitMatches } from "../../../../shared/settings/peripheral-config.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Card, Check, Field, QuantityField, SelectField } from "../../../shell/kit/index.ts";
import { peripheralPatch } from "../document-patches.ts";
import { wholeNumberField } from "../setting-fields.ts";
import { StatusTile } from "../status-tile.tsx";
import type { SettingsEditor } from "../use-settings-editor.ts";
import type { Devices } from "./use-devices.ts";

const permission = "settings.peripherals.scanner.update";

export function ScannerCard({ editor, test }: { editor: SettingsEditor; test: Devices["scannerTest"] }) {
  const { t } = useI18n();
  const [scanned, setScanned] = useState("");
  // A ref, since the time is only compared with the next key's and a change of it needn't render
  // anything.
  const lastKeyAt = useRef(0);
  const { scanner } = editor.draft.peripheralConfig;
  const isLocked = editor.isLocked(permission);
  // The box that enables the scanner looks at `isLocked` alone, or a scanner that is off could not
  // be switched on again.
  const disabled = isLocked || !scanner.enabled;
  // Values may be `unknown` because `peripheralPatch` sends the merged document through its
  // normalizer. The keys are still checked against the scanner's.
  const change = (changes: Partial<Record<keyof typeof scanner, unknown>>) =>
    editor.change(peripheralPatch(editor.draft, { scanner: changes }));

  function numberField(name: "minCodeLength" | "maxInterKeyDelayMs") {
    const onValue = (value: number) => change({ [name]: value });
    const setting = { name, permission, value: scanner[name], limits: peripheralLimits[name], onValue } as const;
    // `disabled` comes after the spread so that it wins: the field is shut while the scanner is
    // off too, not only without the permission.
    return { ...wholeNumberField(editor, setting, t), disabled };
  }
  function enable(enabled: boolean) {
    // Switched off, these fields can't be put right.
    editor.refuseText("minCodeLength");
    editor.refuseText("maxInterKeyDelayMs");
    change({ enabled });
  }

  // The test reads the draft, so that a suffix or a length can be tried before it is saved.
  function judgeScan(event: KeyboardEvent) {
    // With a limit of 50 ms, a key that comes 20 ms after the last one counts as the scanner's,
    // and one after 200 ms as a hand's. Exactly 50 ms is still the scanner's.
    const isByHand = event.timeStamp - lastKeyAt.current > scanner.maxInterKeyDelayMs;
    // Has to follow the comparison and precede the returns, so that ordinary characters move the
    // time as well.
    lastKeyAt.current = event.timeStamp;
    // The scanner's Tab must not leave the field when the draft expects Enter. A hand's Tab always does.
    if (event.key === "Tab" && (isByHand || event.shiftKey)) return;
    if (event.key === "Tab") event.preventDefault();
    // Other keys end here, and their characters arrive through `onValue`. Speed matters only for
    // Tab: a code typed slowly and ended with an accepted Enter is judged too.
    if (!scannerSubmitMatches(scanner.submitKey, event.key)) return;
    // Enter would otherwise submit a form around the field.
    event.preventDefault();
    const code = scanned.trim();
    // Spaces at the ends don't count: with a minimum of 5, " 1234 " has 4 characters and is too
    // short.
    const isLongEnough = code.length >= scanner.minCodeLength;
    test.show(isLongEnough ? t("settings.devices.scannerDetected", { code }) : t("settings.devices.scannerTooShort"));
    // Emptied after either verdict, or the next scan would be added to this one.
    setScanned("");
  }

  return (
    <Card heading={t("settings.devices.scannerTitle")} description={t("settings.devices.scannerDescription")}>
      <div className="stack">
        <div className="halves">
          <Check
            label={t("settings.devices.scannerEnabled")}
            hint={t("settings.devices.scannerEnabledDescription")}
            checked={scanner.enabled}
            disabled={isLocked}
            onCheck={enable}
          />
          <Check
            label={t("settings.devices.globalScanner")}
            hint={t("settings.devices.globalScannerDescription")}
            checked={scanner.globalCaptureEnabled}
            disabled={disabled}
            onCheck={(globalCaptureEnabled) => change({ globalCaptureEnabled })}
          />
        </div>
        <div className="form-grid three">
          <SelectField
            label={t("settings.devices.scannerSuffix")}
            name="submitKey"
            error={editor.failure.errorOf("submitKey")}
            value={scanner.submitKey}
            disabled={disabled}
            onValue={(submitKey) => change({ submitKey })}
          >
            <option value="ENTER_OR_TAB">Enter / Tab</option>
            <option value="ENTER">Enter</option>
            <option value="TAB">Tab</option>
          </SelectField>
          <QuantityField label={t("settings.devices.scannerMinLength")} {...numberField("minCodeLength")} />
          <QuantityField label={t("settings.devices.scannerDelay")} {...numberField("maxInterKeyDelayMs")} />
          <Field
            label={t("settings.devices.scannerTest")}
            keyboard="code"
            takesCodes
            value={scanned}
            disabled={!scanner.enabled}
            onValue={setScanned}
            onKeyDown={judgeScan}
          />
          <div className="double">
            <StatusTile
              label={t("settings.devices.scannerDiagnostic")}
              state={test.diagnostic ?? t("settings.devices.scannerWaiting")}
            >
              {t("settings.devices.scannerDetails")}
            </StatusTile>
          </div>
        </div>
      </div>
    </Card>
  );
}
