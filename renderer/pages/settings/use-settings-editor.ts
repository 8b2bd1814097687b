import { useState } from "react";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import type { EditableSettings, SettingsDetail, SettingsUpdate } from "../../../shared/settings/settings.ts";
import {
  canEditSettingsPermission,
  settingsUpdateRequiredPermissions,
} from "../../../shared/settings/settings-permissions.ts";
import { translate } from "../../../shared/translations/index.ts";
import { type Can, useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { FieldError } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { service } from "../../shell/service.ts";
import { emitWindowEvent, settingsRefreshEvent } from "../../shell/window-events.ts";
import { applySectionSnapshot, changedSectionPayload } from "./section-changes.ts";
import { settingsSectionValidationError } from "./section-validation.ts";
import type { SectionId } from "./sections.ts";
import { type Copies, useCopies } from "./use-copies.ts";
import { type LanguageTrial, useLanguageTrial, withTriedLanguage } from "./use-language-trial.ts";

type Patch = Partial<EditableSettings>;

/** What was typed into a number field and can't be stored, and why. */
interface RefusedText {
  text: string;
  fault: string;
}

/** What every section is given. */
export interface SettingsEditor extends Copies {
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
  updateDraft: (update: (draft: SettingsDetail) => SettingsDetail) => void;
  cancel: (section: SectionId) => void;
  /** Shows the first problem, if there is one. `draft` narrows the check to a part of the changes. */
  validate: (section: SectionId, draft?: SettingsDetail) => boolean;
  saveSection: (section: SectionId) => Promise<boolean>;
  saveBlock: (block: BlockSave) => Promise<boolean>;
}

/** A part of a section that is saved alone, while the other changes stay pending. */
interface BlockSave {
  name: string;
  settings: SettingsUpdate;
  /** Puts the block of the reply into one copy. It throws when the reply does not hold what was sent. */
  merge: (copy: SettingsDetail, reply: SettingsDetail) => SettingsDetail;
  done: string;
}

export function useSettingsEditor(loaded: SettingsDetail, failure: Failure): SettingsEditor {
  const { t, setLanguage } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const [copies, updateCopies] = useCopies(loaded, () => service.settings.get({ token }));
  const { draft, saved } = copies;
  const writing = useAction(failure);
  const [lastWritten, setLastWritten] = useState<string | null>(null);
  const [refusedTexts, setRefusedTexts] = useState<SettingsEditor["refusedTexts"]>({});

  const canEdit = (key: PermissionKey) => canEditSettingsPermission(can, key);
  const updateDraft: SettingsEditor["updateDraft"] = (update) =>
    updateCopies((now) => ({ ...now, draft: update(now.draft) }));

  async function send(settings: SettingsUpdate) {
    const reply = await service.settings.update({ token, settings });
    emitWindowEvent(settingsRefreshEvent);
    return reply;
  }
  const language = useLanguageTrial({ copies, updateCopies, send, failure });

  function validate(section: SectionId, checked = draft) {
    const [refused] = Object.entries(refusedTexts);
    const problem = settingsSectionValidationError(checked, saved, section);
    if (refused) failure.report(new FieldError(refused[0], refused[1].fault));
    else failure.report(problem && new FieldError(problem.field, t(problem.key)));
    return !refused && !problem;
  }

  async function saveSection(section: SectionId) {
    if (!validate(section)) return false;
    return writing.run(async () => {
      setLastWritten(section);
      const reply = await send(changedSectionPayload(draft, saved, section));
      const merged = updateCopies((now) => ({ draft: withTriedLanguage(reply, now), saved: reply }));
      if (merged) setLanguage(merged.draft.displayLanguage);
      const label = translate(reply.displayLanguage, `settings.sections.${section}.label`);
      notify(translate(reply.displayLanguage, "settings.page.saved", { section: label }), "good");
    });
  }

  const saveBlock = ({ name, settings, merge, done }: BlockSave) =>
    writing.run(
      async () => {
        setLastWritten(name);
        const reply = await send(settings);
        updateCopies((now) => ({ draft: merge(now.draft, reply), saved: merge(now.saved, reply) }));
      },
      { done },
    );

  return {
    ...copies,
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
      updateDraft((now) => applySectionSnapshot(now, saved, section));
      failure.report(null);
    },
    validate,
    saveSection,
    saveBlock,
  };
}
