import { useState } from "react";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import type { EditableSettings, SettingsDetail, SettingsUpdate } from "../../../shared/settings/settings.ts";
import {
  canEditSettingsPermission,
  settingsUpdateRequiredPermissions,
} from "../../../shared/settings/settings-permissions.ts";
import { translate } from "../../../shared/translations/index.ts";
import { type Can, useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { FieldError } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { applySectionSnapshot, changedSectionPayload } from "./section-changes.ts";
import { settingsSectionValidationError } from "./section-validation.ts";
import type { SectionId } from "./sections.ts";
import { type LanguageTrial, useLanguageTrial } from "./use-language-trial.ts";
import { type PartSave, type SettingsDraft, useSettingsDraft } from "./use-settings-draft.ts";

type Patch = Partial<EditableSettings>;

/** What was typed into a number field and can't be stored, and why. */
interface RefusedText {
  text: string;
  fault: string;
}

/** What every section is given. */
export interface SettingsEditor extends Pick<SettingsDraft, "draft" | "saved"> {
  failure: Failure;
  language: LanguageTrial;
  /** What is being saved: a section's id, or the name that a block gave to `saveBlock`. */
  saving: string | null;
  canEdit: Can;
  /** Whether the controls of this permission are disabled now. */
  isLocked: (key: PermissionKey) => boolean;
  /** Changes the draft, unless the patch needs a permission that the user lacks. */
  change: (patch: Patch) => void;
  /** By the names of their fields, which keep these texts. No section is saved while there is one. */
  refusedTexts: Readonly<Record<string, RefusedText>>;
  /** Without a refusal, forgets the last one. */
  refuseText: (name: string, refused?: RefusedText) => void;
  /** Changes the latest draft. The caller checks the permissions. */
  updateDraft: SettingsDraft["updateDraft"];
  cancel: (section: SectionId) => void;
  /** Shows the first problem, if there is one. */
  validate: (section: SectionId) => boolean;
  /** What a section has to send. It throws where these changes can't be saved. */
  validChanges: (section: SectionId, changed: SettingsDetail, before: SettingsDetail) => SettingsUpdate;
  saveSection: (section: SectionId) => Promise<boolean>;
  saveBlock: (block: BlockSave) => Promise<boolean>;
}

/** A part of a section that is saved alone. */
interface BlockSave extends PartSave {
  name: string;
  done: string;
}

export function useSettingsEditor(
  loaded: SettingsDetail,
  failure: Failure,
  onSaved: (settings: SettingsDetail) => void,
): SettingsEditor {
  const { t } = useI18n();
  const { can } = useAuth();
  const notify = useToast();
  const settings = useSettingsDraft(loaded, { failure, onSaved });
  const { draft, saved, updateDraft, resetPart, savePart } = settings;
  const writing = useAction(failure);
  const [lastWritten, setLastWritten] = useState<string | null>(null);
  const [refusedTexts, setRefusedTexts] = useState<SettingsEditor["refusedTexts"]>({});
  const language = useLanguageTrial(settings, failure);

  const canEdit = (key: PermissionKey) => canEditSettingsPermission(can, key);

  function assertValid(section: SectionId, changed: SettingsDetail, before: SettingsDetail): void {
    const [refused] = Object.entries(refusedTexts);
    if (refused) throw new FieldError(refused[0], refused[1].fault);
    const problem = settingsSectionValidationError(changed, before, section);
    if (problem) throw new FieldError(problem.field, t(problem.key));
  }
  const validChanges: SettingsEditor["validChanges"] = (section, changed, before) => {
    assertValid(section, changed, before);
    return changedSectionPayload(changed, before, section);
  };
  const partOf = (section: SectionId) => (target: SettingsDetail, source: SettingsDetail) =>
    applySectionSnapshot(target, source, section);

  function validate(section: SectionId): boolean {
    try {
      assertValid(section, draft, saved);
      failure.report(null);
      return true;
    } catch (error) {
      failure.report(error);
      return false;
    }
  }

  const saveSection = (section: SectionId) =>
    writing.run(async () => {
      setLastWritten(section);
      const changes = (changed: SettingsDetail, before: SettingsDetail) => validChanges(section, changed, before);
      const { displayLanguage } = await savePart({ part: partOf(section), changes });
      const label = translate(displayLanguage, `settings.sections.${section}.label`);
      notify(translate(displayLanguage, "settings.page.saved", { section: label }), "good");
    });

  const saveBlock = ({ name, done, ...block }: BlockSave) =>
    writing.run(
      () => {
        setLastWritten(name);
        return savePart(block);
      },
      { done },
    );

  return {
    draft,
    saved,
    failure,
    language,
    saving: writing.isBusy ? lastWritten : null,
    canEdit,
    isLocked: (key) => writing.isBusy || !canEdit(key),
    change: (patch) =>
      updateDraft((now) => (settingsUpdateRequiredPermissions(now, patch).every(canEdit) ? { ...now, ...patch } : now)),
    refusedTexts,
    refuseText: (name, refused) =>
      setRefusedTexts(({ [name]: _, ...others }) => (refused ? { ...others, [name]: refused } : others)),
    updateDraft,
    cancel(section) {
      setRefusedTexts({});
      resetPart(partOf(section));
      failure.report(null);
    },
    validate,
    validChanges,
    saveSection,
    saveBlock,
  };
}
