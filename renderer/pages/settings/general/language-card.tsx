import { languageOptions, normalizeLanguageCode } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Card, classNames, SelectField } from "../../../shell/kit/index.ts";
import styles from "../settings.module.css";
import { hasPendingLanguage, type SettingsEditor } from "../use-settings-editor.ts";

/** The screen tries a language at once; it becomes the shop's only with its own save. */
export function LanguageCard({ editor }: { editor: SettingsEditor }) {
  const { t, setLanguage } = useI18n();
  const chosen = editor.draft.displayLanguage;
  const isPending = hasPendingLanguage(editor);
  const isLocked = !editor.canEdit("settings.general.language.update") || editor.isSavingLanguage;

  function choose(code: string) {
    editor.change({ displayLanguage: normalizeLanguageCode(code) });
    setLanguage(code);
  }

  return (
    <Card heading={t("settings.general.languageTitle")} description={t("settings.general.languageDescription")}>
      <div className={classNames("form-grid three", styles.onBaseLine)}>
        <SelectField label={t("settings.general.languageField")} value={chosen} disabled={isLocked} onValue={choose}>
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
          <Button
            type="button"
            variant="secondary"
            disabled={isLocked || !isPending}
            loading={editor.isSavingLanguage}
            onClick={editor.saveLanguage}
          >
            {t("settings.general.saveLanguage")}
          </Button>
        </div>
      </div>
    </Card>
  );
}
