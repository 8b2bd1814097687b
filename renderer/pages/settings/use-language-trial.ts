/*
 * Shows a chosen language on the screen before it is saved, and takes it back if the page is left
 * without saving. `choose` changes the draft and the screen together, and `save` sends the
 * language alone.
 */
import { useEffect, useEffectEvent } from "react";
import { normalizeLanguageCode, translate } from "../../../shared/translations/index.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import type { SettingsDraft } from "./use-settings-draft.ts";

export type LanguageTrial = ReturnType<typeof useLanguageTrial>;

/** The screen tries a language at once; it becomes the shop's only with its own save. */
export function useLanguageTrial({ draft, saved, updateDraft, savePart }: SettingsDraft, failure: Failure) {
  const { setLanguage } = useI18n();
  const notify = useToast();
  const saving = useAction(failure);
  const isPending = draft.displayLanguage !== saved.displayLanguage;

  // An effect event sees the values of the latest render. A plain closure in the effect below
  // would keep those of the first one and miss a later choice.
  const restore = useEffectEvent(() => {
    if (isPending) setLanguage(saved.displayLanguage);
  });
  // The empty list limits the cleanup to unmounting; otherwise it could undo the trial in the
  // middle of editing.
  useEffect(() => () => restore(), []);

  return {
    isPending,
    isSaving: saving.isBusy,
    choose(code: string) {
      const displayLanguage = normalizeLanguageCode(code);
      updateDraft((now) => ({ ...now, displayLanguage }));
      setLanguage(displayLanguage);
    },
    save: () =>
      saving.run(
        async () => {
          const { displayLanguage } = await savePart({
            part: (target, source) => ({ ...target, displayLanguage: source.displayLanguage }),
            changes: (next) => ({ displayLanguage: next.displayLanguage }),
          });
          setLanguage(displayLanguage);
          // Translated with the language of the reply, because a `t` from this render could still
          // speak the previous one.
          notify(translate(displayLanguage, "settings.general.languageSaved"), "good");
        },
        { onFailure: () => setLanguage(saved.displayLanguage) },
      ),
  };
}
