/*
 * Shows the switch for product tiles on the point-of-sale screen, with a notice below it. The box
 * reads the editor's draft and writes back through `editor.change`, and it is disabled while the
 * editor reports the products permission as locked.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, Check, Notice } from "../../shell/kit/index.ts";
import type { SettingsEditor } from "./use-settings-editor.ts";

export function PosSection({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  return (
    <>
      <Card heading={t("settings.pos.displayTitle")} description={t("settings.pos.displayDescription")}>
        <Check
          label={t("settings.pos.productCards")}
          hint={t("settings.pos.productCardsDescription")}
          checked={editor.draft.posProductTilesEnabled}
          disabled={editor.isLocked("settings.pos.products.update")}
          onCheck={(posProductTilesEnabled) => editor.change({ posProductTilesEnabled })}
        />
      </Card>
      <Notice title={t("settings.pos.uiOnly")}>{t("settings.pos.uiOnlyDescription")}</Notice>
    </>
  );
}
