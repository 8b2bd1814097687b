import type { SettingsDetail, SettingsUpdate } from "../../../shared/settings/settings.ts";
import { useToken } from "../../shell/contexts/auth.tsx";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { type Part, useRecordForm } from "../../shell/hooks/use-record-form.ts";
import { service } from "../../shell/service.ts";
import { emitWindowEvent, settingsRefreshEvent } from "../../shell/window-events.ts";

/** A part of the settings that is saved alone, while the other changes stay pending. */
export interface PartSave {
  part: Part<SettingsDetail>;
  /** What is sent. It may refuse what the edits make of the settings as they are now. */
  changes: (draft: SettingsDetail, saved: SettingsDetail) => SettingsUpdate;
  /** Throws when the reply does not hold what was sent. */
  check?: (reply: SettingsDetail, draft: SettingsDetail) => void;
}

/** The fields of a network also name it, because several of them can be open. */
const fieldOf = (path: readonly string[]) => path.slice(path[0] === "mobileMoneyConfig" ? -2 : -1).join("-");

export type SettingsDraft = ReturnType<typeof useSettingsDraft>;

/** The settings as the controls show and change them, and as they are saved. Both follow what other tills change. */
export function useSettingsDraft(
  stored: SettingsDetail,
  { failure, onSaved }: { failure: Failure; onSaved: (settings: SettingsDetail) => void },
) {
  const token = useToken();
  const record = useRecordForm({
    stored,
    toForm: (settings) => settings,
    read: () => service.settings.get({ token }),
    failure,
    isFresh: true,
    fieldOf,
  });

  async function savePart({ part, changes, check }: PartSave): Promise<SettingsDetail> {
    const saved = await record.save(async (draft, current) => {
      const reply = await service.settings.update({ token, settings: changes(draft, current) });
      emitWindowEvent(settingsRefreshEvent);
      check?.(reply, draft);
      return reply;
    }, part);
    onSaved(saved);
    return saved;
  }
  return { draft: record.form, saved: record.filled, updateDraft: record.setForm, resetPart: record.reset, savePart };
}
