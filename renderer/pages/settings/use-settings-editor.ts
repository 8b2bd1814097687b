import { useEffect, useEffectEvent, useRef, useState } from "react";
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
import { useIsMounted } from "../../shell/hooks/use-is-mounted.ts";
import { service } from "../../shell/service.ts";
import { emitWindowEvent, settingsRefreshEvent } from "../../shell/window-events.ts";
import { applySectionSnapshot, changedSectionPayload } from "./section-changes.ts";
import { settingsSectionValidationError } from "./section-validation.ts";
import type { SectionId } from "./sections.ts";

interface Copies {
  /** What the controls show and change. */
  draft: SettingsDetail;
  /** As the service last returned it. */
  saved: SettingsDetail;
}

type Patch = Partial<EditableSettings>;

/** What was typed into a number field and can't be stored, and why. */
interface RefusedText {
  text: string;
  fault: string;
}

/** What every section is given. */
export interface SettingsEditor extends Copies {
  failure: Failure;
  /** What is being saved: a section's id, or the name that a block gave to `saveBlock`. */
  saving: string | null;
  isSavingLanguage: boolean;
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
  saveLanguage: () => Promise<boolean>;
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
  const [copies, updateCopies] = useCopies(loaded);
  const { draft, saved } = copies;
  const writing = useAction(failure);
  const writingLanguage = useAction(failure);
  const [lastWritten, setLastWritten] = useState<string | null>(null);
  const [refusedTexts, setRefusedTexts] = useState<SettingsEditor["refusedTexts"]>({});

  const restoreLanguage = useEffectEvent(() => {
    if (hasPendingLanguage(copies)) setLanguage(saved.displayLanguage);
  });
  useEffect(() => () => restoreLanguage(), []);

  const canEdit = (key: PermissionKey) => canEditSettingsPermission(can, key);
  const updateDraft: SettingsEditor["updateDraft"] = (update) =>
    updateCopies((now) => ({ ...now, draft: update(now.draft) }));

  async function send(settings: SettingsUpdate) {
    const reply = await service.settings.update({ token, settings });
    emitWindowEvent(settingsRefreshEvent);
    return reply;
  }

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
      const merged = updateCopies((now) => {
        const { displayLanguage } = hasPendingLanguage(now) ? now.draft : reply;
        return { draft: { ...reply, displayLanguage }, saved: reply };
      });
      if (merged) setLanguage(merged.draft.displayLanguage);
      const label = translate(reply.displayLanguage, `settings.sections.${section}.label`);
      notify(translate(reply.displayLanguage, "settings.page.saved", { section: label }), "good");
    });
  }

  const saveLanguage = () =>
    writingLanguage.run(
      async () => {
        const { displayLanguage } = await send({ displayLanguage: draft.displayLanguage });
        updateCopies((now) => ({ draft: { ...now.draft, displayLanguage }, saved: { ...now.saved, displayLanguage } }));
        setLanguage(displayLanguage);
        notify(translate(displayLanguage, "settings.general.languageSaved"), "good");
      },
      { onFailure: () => setLanguage(saved.displayLanguage) },
    );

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
    saving: writing.isBusy ? lastWritten : null,
    isSavingLanguage: writingLanguage.isBusy,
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
    saveLanguage,
    saveBlock,
  };
}

export const hasPendingLanguage = ({ draft, saved }: Copies): boolean =>
  draft.displayLanguage !== saved.displayLanguage;

/** An update runs at once on the latest copies and returns the result, or null when the page has been left. */
function useCopies(loaded: SettingsDetail) {
  const [copies, setCopies] = useState<Copies>({ draft: loaded, saved: loaded });
  const latest = useRef(copies);
  const isMounted = useIsMounted();

  function update(change: (copies: Copies) => Copies): Copies | null {
    latest.current = change(latest.current);
    setCopies(latest.current);
    return isMounted() ? latest.current : null;
  }
  return [copies, update] as const;
}
