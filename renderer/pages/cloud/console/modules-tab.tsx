/*
 * Lets the user switch cloud modules on and off, group by group, and save the choice. `ModulesTab`
 * ties the form of `connection` to `CloudModuleSelector`, which filters the groups by category and
 * draws a `ModuleGroup` for each. A change travels back up through `onChange` into the form, where
 * it may switch on other modules too. That is why the choices are drawn from the form and keep no
 * state of their own.
 */
import { CircleCheck, Save } from "lucide-react";
import { useId, useState } from "react";
import type { ModuleFlags, ModuleKey } from "../../../../shared/cloud/modules.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge, Button, Card, ChoiceField, Section, submitOnly } from "../../../shell/kit/index.ts";
import styles from "./console.module.css";
import { countEnabled, moduleGroups, moduleOptions, updateCloudModuleSelection } from "./module-groups.ts";
import type { Connection } from "./use-connection.ts";

export function ModulesTab({ connection }: { connection: Connection }) {
  const { t } = useI18n();
  // The choices stay locked until the settings have loaded and while a save is running. The save
  // button also waits for a change to the modules.
  const { form, setForm, may, isLoaded, isSaving } = connection;
  // Builds on the latest form, so quick changes add up. Switching off a module that another
  // enabled one needs has no lasting effect: `updateCloudModuleSelection` switches it on again in
  // the same step.
  const updateModule = (flag: ModuleKey, isOn: boolean) =>
    setForm((now) => ({ ...now, modules: updateCloudModuleSelection(now.modules, flag, isOn) }));
  return (
    <Card as="form" flush heading={t("apiCloud.modules.title")} onSubmit={submitOnly(() => connection.save("modules"))}>
      <CloudModuleSelector
        modules={form.modules}
        disabled={!may.chooseModules || !isLoaded || isSaving}
        onChange={updateModule}
      />
      <Section as="footer" className={styles.saving}>
        <Button icon={Save} loading={isSaving} disabled={!may.chooseModules || !connection.areModulesChanged}>
          {t("common.actions.save")}
        </Button>
      </Section>
    </Card>
  );
}

interface CloudModuleSelectorProps {
  modules: ModuleFlags;
  disabled: boolean;
  onChange: (flag: ModuleKey, isOn: boolean) => void;
}

/**
 * "all" is a filter and not a group. The other values follow `moduleGroups`, so a group added
 * there appears here by itself, but needs its texts.
 */
const categories = ["all", ...moduleGroups.map(({ key }) => key)] as const;

/**
 * The summary counts the modules of all groups whatever the filter shows: with only "foundation"
 * in view it still counts out of 18, while the badge of that group counts out of 3.
 */
function CloudModuleSelector(props: CloudModuleSelectorProps) {
  const { t } = useI18n();
  // Ties the note on scope to each choice through `aria-describedby`.
  const noteId = useId();
  // Lives only as long as the tab is shown, so the filter is back at "foundation" on the next
  // visit, while the modules chosen stay in the form.
  const [category, setCategory] = useState<(typeof categories)[number]>("foundation");
  return (
    <>
      <Section>
        <div className="filters">
          <ChoiceField
            label={t("apiCloud.moduleSelector.category")}
            values={categories}
            labelOf={(key) => t(key === "all" ? "apiCloud.moduleSelector.all" : `apiCloud.modules.groups.${key}`)}
            value={category}
            onValue={setCategory}
          />
          <b className="push" role="status" aria-atomic="true">
            {t("apiCloud.moduleSelector.summary", countEnabled(props.modules, moduleOptions))}
          </b>
        </div>
        <p id={noteId} className="small soft">
          {t("apiCloud.moduleSelector.scopeNote")}
        </p>
      </Section>
      {moduleGroups
        .filter(({ key }) => category === "all" || category === key)
        .map((group) => (
          <ModuleGroup key={group.key} group={group} noteId={noteId} {...props} />
        ))}
    </>
  );
}

interface ModuleGroupProps extends CloudModuleSelectorProps {
  group: (typeof moduleGroups)[number];
  noteId: string;
}

/**
 * Each flag serves as React key, field name and end of a translation key. Its boolean is shown as
 * "enabled" or "disabled" and turned back into a boolean before `onChange`.
 */
function ModuleGroup({ group, noteId, modules, disabled, onChange }: ModuleGroupProps) {
  const { t } = useI18n();
  const name = t(`apiCloud.modules.groups.${group.key}`);
  return (
    <Section
      aria-label={name}
      heading={name}
      description={t(`apiCloud.modules.groupDescriptions.${group.key}`)}
      actions={<Badge>{t("apiCloud.moduleSelector.groupSummary", countEnabled(modules, group.options))}</Badge>}
    >
      <div className="form-grid three">
        {group.options.map(({ flag, note }) => (
          <ChoiceField
            key={flag}
            name={flag}
            label={
              <>
                {t(`apiCloud.modules.${flag}`)}
                {modules[flag] && <CircleCheck className={styles.enabled} />}
              </>
            }
            hint={t(`apiCloud.modules.notes.${note}`)}
            aria-describedby={noteId}
            disabled={disabled}
            values={["enabled", "disabled"] as const}
            labelOf={(value) => t(`apiCloud.moduleSelector.${value}`)}
            value={modules[flag] ? "enabled" : "disabled"}
            onValue={(value) => onChange(flag, value === "enabled")}
          />
        ))}
      </div>
    </Section>
  );
}
