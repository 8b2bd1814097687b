/*
 * Lays out the settings of the connected devices, one card for each kind, all editing the same
 * settings draft. Tests and the list of printers come from the devices object, which the parent
 * creates and the cards share. The keyboard has no test, so its card is written out here.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Card, Check } from "../../../shell/kit/index.ts";
import { peripheralPatch } from "../document-patches.ts";
import { StatusTile } from "../status-tile.tsx";
import type { SettingsEditor } from "../use-settings-editor.ts";
import { DrawerCard } from "./drawer-card.tsx";
import { LabelPrinterCard, ReceiptPrinterCard } from "./printer-cards.tsx";
import { ScannerCard } from "./scanner-card.tsx";
import type { Devices } from "./use-devices.ts";

interface DevicesSectionProps {
  editor: SettingsEditor;
  devices: Devices;
  /**
   * Passed to the drawer card alone. The receipt printer card compares the draft with the saved
   * settings itself.
   */
  isDirty: boolean;
}

export function DevicesSection({ editor, devices, isDirty }: DevicesSectionProps) {
  const { t } = useI18n();
  // The keyboard patch names one setting and is built on the current draft. The status tile below
  // it shows fixed texts and does not follow the checkbox.
  return (
    <>
      <ReceiptPrinterCard editor={editor} devices={devices} />
      <LabelPrinterCard editor={editor} devices={devices} />
      <ScannerCard editor={editor} test={devices.scannerTest} />
      <DrawerCard editor={editor} test={devices.drawerTest} isDirty={isDirty} />
      <Card heading={t("settings.devices.keyboardTitle")} description={t("settings.devices.keyboardDescription")}>
        <div className="stack">
          <Check
            label={t("settings.devices.keyboardShortcuts")}
            hint={t("settings.devices.keyboardShortcutsDescription")}
            checked={editor.draft.peripheralConfig.keyboard.shortcutsEnabled}
            disabled={editor.isLocked("settings.peripherals.keyboard.update")}
            onCheck={(shortcutsEnabled) =>
              editor.change(peripheralPatch(editor.draft, { keyboard: { shortcutsEnabled } }))
            }
          />
          <StatusTile label={t("settings.devices.keyboardStatus")} state={t("settings.devices.keyboardConnected")}>
            {t("settings.devices.keyboardDetails")}
          </StatusTile>
        </div>
      </Card>
    </>
  );
}
