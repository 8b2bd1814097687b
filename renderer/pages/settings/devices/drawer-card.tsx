/*
 * Edits how the cash drawer is opened and offers a test of it. Changes go through one function
 * into the settings draft, while the test runs on what has been saved and is therefore blocked as
 * long as the section has unsaved changes. The chosen driver decides which fields appear and
 * whether the remaining controls can be used. The PIN typed for the test lives in its own small
 * form and does not enter the draft.
 */
import { useRef, useState } from "react";
import { cashDrawerPinValues, peripheralLimits } from "../../../../shared/settings/peripheral-config.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useFormFocus } from "../../../shell/hooks/use-form-focus.ts";
import {
  Button,
  Card,
  Check,
  ChoiceField,
  classNames,
  Field,
  QuantityField,
  SelectField,
  submitOnly,
} from "../../../shell/kit/index.ts";
import { peripheralPatch } from "../document-patches.ts";
import { settingField, wholeNumberField } from "../setting-fields.ts";
import styles from "../settings.module.css";
import { StatusTile } from "../status-tile.tsx";
import type { SettingsEditor } from "../use-settings-editor.ts";
import type { Devices } from "./use-devices.ts";

interface DrawerCardProps {
  editor: SettingsEditor;
  test: Devices["drawerTest"];
  /** The test uses the saved settings, so it waits until the section is saved. */
  isDirty: boolean;
}

/**
 * Covers changing the settings. Running the test asks for "cash_drawer.open" instead, so a user
 * may have one right without the other.
 */
const permission = "settings.peripherals.cash_drawer.update";

export function DrawerCard({ editor, test, isDirty }: DrawerCardProps) {
  const { t } = useI18n();
  const { cashDrawer } = editor.draft.peripheralConfig;
  const isLocked = editor.isLocked(permission);
  // Blocks the automatic opening and the test, but not the choice of driver, which is the way to
  // turn the drawer on again.
  const isOff = cashDrawer.driver === "DISABLED";
  // Accepts unknown values because the select and text fields hand over plain text. A change of
  // driver sends the driver alone, so this card does not reset host, port or pin when their fields
  // disappear.
  function change(changes: Partial<Record<keyof typeof cashDrawer, unknown>>) {
    // Another driver has no port to put right.
    if (changes.driver) editor.refuseText("networkPort");
    editor.change(peripheralPatch(editor.draft, { cashDrawer: changes }));
  }
  // The name serves as both the key read from the draft and the key written back: typing a host
  // calls change with networkHost.
  const field = (name: "driver" | "networkHost") =>
    settingField(editor, { name, permission, value: cashDrawer[name], onValue: (text) => change({ [name]: text }) });
  // The constant type keeps the name a literal. The limits come from the shared configuration
  // instead of being repeated here.
  const port = {
    name: "networkPort",
    permission,
    value: cashDrawer.networkPort,
    limits: peripheralLimits.networkPort,
    onValue: (networkPort: number) => change({ networkPort }),
  } as const;

  // Host, port and pin exist only for "NETWORK_ESC_POS". The status tile shows the result of the
  // last test if there is one, and its text asks for saving first while changes are pending.
  return (
    <Card heading={t("settings.devices.drawerTitle")} description={t("settings.devices.drawerDescription")}>
      <div className="stack">
        <div className="form-grid four">
          <SelectField label={t("settings.devices.drawerDriver")} {...field("driver")}>
            <option value="DISABLED">{t("settings.devices.drawerDisabled")}</option>
            <option value="PRINTER_DRIVER">{t("settings.devices.drawerPrinterDriver")}</option>
            <option value="NETWORK_ESC_POS">{t("settings.devices.drawerNetwork")}</option>
          </SelectField>
          {cashDrawer.driver === "NETWORK_ESC_POS" && (
            <>
              <Field
                label={t("settings.devices.drawerHost")}
                placeholder="192.168.1.50"
                keyboard="code"
                maxLength={253}
                {...field("networkHost")}
              />
              <QuantityField label={t("settings.devices.drawerPort")} {...wholeNumberField(editor, port, t)} />
              <ChoiceField
                label={t("settings.devices.drawerPin")}
                values={cashDrawerPinValues}
                labelOf={(pin) => `Pin ${pin}`}
                value={cashDrawer.pin}
                disabled={isLocked}
                onValue={(pin) => change({ pin })}
              />
            </>
          )}
        </div>
        <Check
          label={t("settings.devices.autoDrawer")}
          hint={t("settings.devices.autoDrawerDescription")}
          checked={cashDrawer.autoOpenAfterCashSale}
          disabled={isLocked || isOff}
          onCheck={(autoOpenAfterCashSale) => change({ autoOpenAfterCashSale })}
        />
        <DrawerTestForm test={test} disabled={isDirty || isOff} />
        <StatusTile
          label={t("settings.devices.drawerDiagnostic")}
          state={test.diagnostic ?? t("settings.devices.drawerReadyToTest")}
        >
          {t(isDirty ? "settings.devices.saveBeforeDrawerTest" : "settings.devices.drawerDetails")}
        </StatusTile>
      </div>
    </Card>
  );
}

function DrawerTestForm({ test, disabled }: { test: Devices["drawerTest"]; disabled: boolean }) {
  const { t } = useI18n();
  const [pin, setPin] = useState("");
  // A counter and not a flag, so that a second test in a row is a change as well: 0, 1, 2.
  const [timesTested, setTimesTested] = useState(0);
  const form = useRef<HTMLFormElement>(null);
  // A refused PIN is typed again.
  useFormFocus(form, timesTested);
  // The hook stands first on purpose: after "!disabled &&" it would be skipped in some renders,
  // which React does not allow.
  const isPossible = useAuth().can("cash_drawer.open") && !disabled;

  // Surrounding blanks are cut, so " 1234 " is sent as "1234". The field is emptied whatever the
  // test reported, and the count rises after the wait because a field disabled during the test
  // could not take the focus. If the call rejects, neither happens.
  async function run() {
    await test.run(pin.trim());
    setPin("");
    setTimesTested((times) => times + 1);
  }

  // Blanks alone leave the button disabled. Unlike the buttons of the other cards it is not given
  // the type "button", since it has to submit this form.
  return (
    <form ref={form} className={classNames("form-grid four", styles.onBaseLine)} onSubmit={submitOnly(run)}>
      <Field
        label={t("settings.devices.drawerTestPin")}
        type="password"
        keyboard="integer"
        value={pin}
        disabled={!isPossible || test.isBusy}
        onValue={setPin}
      />
      <div>
        <Button variant="secondary" disabled={!isPossible || pin.trim() === ""} loading={test.isBusy}>
          {t("settings.devices.drawerTest")}
        </Button>
      </div>
    </form>
  );
}
