/*
 * Lets the user choose the display language and save it with a button of its own. The chosen value
 * is read from the draft, while choosing, saving and the pending state go through
 * `editor.language`.
 */
import { languageOptions } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Card, classNames, SelectField } from "../../../shell/kit/index.ts";
import styles from "../settings.module.css";
import type { SettingsEditor } from "../use-settings-editor.ts";

export function LanguageCard({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  // Read from the draft, so the name beside the list follows a choice at once, and the words after
  // it tell whether the choice is still pending.
  const chosen = editor.draft.displayLanguage;
  const { isPending, isSaving, choose, save } = editor.language;
  // The list is locked during a save too, so that the choice can't change under it. The button
  // also needs a pending choice.
  const isLocked = !editor.canEdit("settings.general.language.update") || isSaving;

  return (
    <Card heading={t("settings.general.languageTitle")} description={t("settings.general.languageDescription")}>
      <div className={classNames("form-grid three", styles.onBaseLine)}>
        <SelectField
          label={t("settings.general.languageField")}
          name="displayLanguage"
          error={editor.failure.errorOf("displayLanguage")}
          value={chosen}
          disabled={isLocked}
          onValue={choose}
        >
          {languageOptions.map(({ code, label }) => (
            <option key={code} value={code}>
              {label}
            </option>
          ))}
        </SelectField>
        <div className="small">
          <p className="soft">{t("settings.general.currentLanguage")}</p>
          <b>{languageOptions.find(({ code }) => code === chosen)?.label}</b> ·{" "}
          {t(isPending ? "settings.general.languagePending" : "settings.general.languageApplied")}
        </div>
        <div>
          <Button type="button" variant="secondary" disabled={isLocked || !isPending} loading={isSaving} onClick={save}>
            {t("settings.general.saveLanguage")}
          </Button>
        </div>
      </div>
    </Card>
  );
}
