/*
 * Shows the settings of the interface: the pages that hide the sidebar, the session timeouts and
 * the touch keyboard. Values come from the editor's draft, and each control hands `change` a patch
 * for the one setting that it edits. The three groups have separate permissions, so one can be
 * locked while the others stay open.
 */
import { sessionTimeoutLimits, touchKeyboardLayouts } from "../../../shared/settings/settings.ts";
import { hideableSidebarRoutes } from "../../../shared/settings/sidebar-routes.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, Check, QuantityField } from "../../shell/kit/index.ts";
import { toggled } from "./ordered-list.ts";
import { wholeNumberField } from "./setting-fields.ts";
import styles from "./settings.module.css";
import type { SettingsEditor } from "./use-settings-editor.ts";

/**
 * `as const` keeps the exact translation keys, which `t` would not get from plain strings. The
 * layouts are looked up here by name, so a new one needs its description as well.
 */
const layoutDescriptions = {
  QWERTY: "settings.interface.qwertyDescription",
  AZERTY: "settings.interface.azertyDescription",
} as const;

export function InterfaceSection({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  // `change` gets the whole new list of routes and not a difference. With "/a" in the draft,
  // ticking "/b" gives "/a", "/b", and unticking "/a" then leaves "/b".
  const { draft, change, isLocked } = editor;
  // Holds for both keyboard cards. The layouts are also disabled while the touch keyboard is off,
  // but the box that enables it is not, or it could not be switched on again.
  const isKeyboardLocked = isLocked("settings.interface.keyboard.update");

  // The name of the timeout picks the value in the draft, the limits and the member to change, so
  // these three can't drift apart. It has to be a key of `sessionTimeoutLimits`, and both timeouts
  // share one permission.
  function timeout(name: keyof typeof sessionTimeoutLimits) {
    const permission = "settings.interface.session.update";
    // The computed key makes a patch with a single member: 30 typed for
    // `sessionIdleTimeoutMinutes` leaves the absolute timeout as it is.
    const onValue = (minutes: number) => change({ [name]: minutes });
    const setting = { name, permission, value: draft[name], limits: sessionTimeoutLimits[name], onValue } as const;
    return wholeNumberField(editor, setting, t);
  }

  return (
    <>
      <Card
        heading={t("settings.interface.fullscreenTitle")}
        description={t("settings.interface.fullscreenDescription")}
      >
        <div className={styles.checks}>
          {hideableSidebarRoutes.map(({ path, labelKey }) => (
            <Check
              key={path}
              label={t(labelKey)}
              checked={draft.autoHideSidebarRoutes.includes(path)}
              disabled={isLocked("settings.interface.sidebar.update")}
              onCheck={(isOn) => change({ autoHideSidebarRoutes: toggled(draft.autoHideSidebarRoutes, path, isOn) })}
            />
          ))}
        </div>
      </Card>
      <Card heading={t("settings.interface.sessionTitle")} description={t("settings.interface.sessionDescription")}>
        <div className="form-grid three">
          <QuantityField label={t("settings.interface.idleTimeout")} {...timeout("sessionIdleTimeoutMinutes")} />
          <QuantityField
            label={t("settings.interface.absoluteTimeout")}
            {...timeout("sessionAbsoluteTimeoutMinutes")}
          />
        </div>
      </Card>
      <div className="panels">
        <Card heading={t("settings.interface.keyboardTitle")} description={t("settings.interface.keyboardDescription")}>
          <Check
            label={t("settings.interface.enableKeyboard")}
            hint={t("settings.interface.enableKeyboardDescription")}
            checked={draft.touchKeyboardEnabled}
            disabled={isKeyboardLocked}
            onCheck={(touchKeyboardEnabled) => change({ touchKeyboardEnabled })}
          />
        </Card>
        <Card heading={t("settings.interface.layoutTitle")} description={t("settings.interface.layoutDescription")}>
          <div className="stack" role="radiogroup" aria-label={t("settings.interface.layoutAria")}>
            {touchKeyboardLayouts.map((layout) => (
              <Check
                key={layout}
                type="radio"
                name="touchKeyboardLayout"
                label={layout}
                hint={t(layoutDescriptions[layout])}
                checked={draft.touchKeyboardLayout === layout}
                disabled={isKeyboardLocked || !draft.touchKeyboardEnabled}
                onCheck={() => change({ touchKeyboardLayout: layout })}
              />
            ))}
          </div>
        </Card>
      </div>
    </>
  );
}
