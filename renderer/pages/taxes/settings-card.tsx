/*
 * Draws the form for the shop's tax settings: the on and off switch, the mode, the default
 * category and the receipt option. It holds no state, as the values, the changes and the save all
 * come from the settings hook, which the page calls so that the summary and the preview can show
 * the same unsaved values. Each control passes on a partial change, and submitting calls the
 * hook's save. The footer tells whether there is something to save.
 */
import { Save } from "lucide-react";
import type { TaxMode } from "../../../shared/pricing/taxes.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import {
  Badge,
  Button,
  Card,
  Check,
  NamedOptions,
  Section,
  Sections,
  SelectField,
  Switch,
  submitOnly,
} from "../../shell/kit/index.ts";
import { isActive, type TaxCategory } from "./records.ts";
import styles from "./taxes.module.css";
import type { useSettingsForm } from "./use-settings-form.ts";

/**
 * The order here is the order of the buttons. DISABLED is one of them, so taxes can be switched
 * off here as well as by the switch.
 */
const taxModes = ["DISABLED", "ADDED", "INCLUDED"] as const;

interface SettingsCardProps {
  /**
   * The whole result of the hook, called by the page and not here; a second call would give this
   * card a form of its own, apart from the one in the summary.
   */
  settings: ReturnType<typeof useSettingsForm>;
  categories: readonly TaxCategory[];
}

export function SettingsCard({ settings, categories }: SettingsCardProps) {
  const { t } = useI18n();
  const { form, change, isDirty, isSaving, canUpdate, errorOf } = settings;
  // Derived from the mode and not stored, so switch and mode buttons can't disagree. Going from
  // INCLUDED to off and on again returns to INCLUDED, since the hook remembers the last enabled
  // mode.
  const isEnabled = form.mode !== "DISABLED";
  // Governs both reset and save. Without edits there is nothing to undo or send, and during a save
  // neither may start again.
  const canSave = canUpdate && isDirty && !isSaving;
  // Part of the translation keys in the footer: unsaved leads to taxes.settings.unsaved and
  // taxes.settings.unsavedDescription.
  const state = isDirty ? "unsaved" : "upToDate";
  return (
    <Card flush heading={t("taxes.settings.title")}>
      <form onSubmit={submitOnly(settings.save)}>
        <fieldset className={styles.fields} disabled={!canUpdate}>
          <Section
            heading={t("taxes.settings.enable")}
            description={t("taxes.settings.enableDescription")}
            actions={
              <Switch
                className={styles.switch}
                label={t(isEnabled ? "taxes.overview.enabled" : "taxes.overview.disabled")}
                checked={isEnabled}
                onCheck={settings.setEnabled}
              />
            }
          />
          <Section heading={t("taxes.settings.modeTitle")} description={t("taxes.settings.modeDescription")}>
            <TaxModeSelector current={form.mode} error={errorOf("mode")} onSelect={(mode) => change({ mode })} />
          </Section>
          <Sections>
            <Section>
              <SelectField
                label={t("taxes.settings.defaultCategory")}
                hint={t("taxes.settings.defaultHelp")}
                name="defaultTaxCategoryId"
                error={errorOf("defaultTaxCategoryId")}
                value={form.defaultTaxCategoryId}
                onValue={(defaultTaxCategoryId) => change({ defaultTaxCategoryId })}
              >
                <option value="">{t("taxes.settings.noCategory")}</option>
                <NamedOptions of={categories.filter(isActive)} />
              </SelectField>
            </Section>
            <Section heading={t("taxes.settings.receipt")} description={t("taxes.settings.receiptDescription")}>
              <Check
                label={t("taxes.settings.showReceiptDetails")}
                checked={form.showTaxOnReceipt}
                onCheck={(showTaxOnReceipt) => change({ showTaxOnReceipt })}
              />
            </Section>
          </Sections>
        </fieldset>
        <Section
          as="footer"
          className={isDirty ? styles.unsaved : undefined}
          heading={t(`taxes.settings.${state}`)}
          description={t(`taxes.settings.${state}Description`)}
          actions={
            <>
              <Button type="button" variant="ghost" disabled={!canSave} onClick={settings.reset}>
                {t("common.actions.reset")}
              </Button>
              <Button icon={Save} disabled={!canSave} loading={isSaving}>
                {t("taxes.settings.save")}
              </Button>
            </>
          }
        />
      </form>
    </Card>
  );
}

interface TaxModeSelectorProps {
  current: TaxMode;
  /**
   * Shown below the buttons as an alert; undefined when the mode has no error.
   */
  error: string | undefined;
  onSelect: (mode: TaxMode) => void;
}

/**
 * Offers the modes as toggle buttons, of which the current one is marked as pressed and carries a
 * badge. They need type="button", because a plain button within the settings form would submit it
 * on a click. Choosing only changes the form, and nothing is stored until the user saves.
 */
function TaxModeSelector({ current, error, onSelect }: TaxModeSelectorProps) {
  const { t } = useI18n();
  return (
    <div className="field">
      <fieldset name="mode" className={styles.modes}>
        {taxModes.map((mode) => (
          <button key={mode} type="button" value={mode} aria-pressed={mode === current} onClick={() => onSelect(mode)}>
            <b>{t(`taxes.mode.${mode}.title`)}</b>
            <span className="soft">{t(`taxes.mode.${mode}.description`)}</span>
            <span>{t(`taxes.mode.${mode}.formula`)}</span>
            {mode === current && <Badge tone="success">{t("taxes.mode.current")}</Badge>}
          </button>
        ))}
      </fieldset>
      {error && <small role="alert">{error}</small>}
    </div>
  );
}
