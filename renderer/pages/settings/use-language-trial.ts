import { useEffect, useEffectEvent } from "react";
import type { SettingsDetail, SettingsUpdate } from "../../../shared/settings/settings.ts";
import { normalizeLanguageCode, translate } from "../../../shared/translations/index.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import type { Copies, UpdateCopies } from "./use-copies.ts";

interface TrialOptions {
  copies: Copies;
  updateCopies: UpdateCopies;
  send: (settings: SettingsUpdate) => Promise<SettingsDetail>;
  failure: Failure;
}

export type LanguageTrial = ReturnType<typeof useLanguageTrial>;

/** The screen tries a language at once; it becomes the shop's only with its own save. */
export function useLanguageTrial({ copies, updateCopies, send, failure }: TrialOptions) {
  const { setLanguage } = useI18n();
  const notify = useToast();
  const saving = useAction(failure);
  const { draft, saved } = copies;
  const isPending = isTrying(copies);

  const restore = useEffectEvent(() => {
    if (isPending) setLanguage(saved.displayLanguage);
  });
  useEffect(() => () => restore(), []);

  return {
    isPending,
    isSaving: saving.isBusy,
    choose(code: string) {
      const displayLanguage = normalizeLanguageCode(code);
      updateCopies((now) => ({ ...now, draft: { ...now.draft, displayLanguage } }));
      setLanguage(displayLanguage);
    },
    save: () =>
      saving.run(
        async () => {
          const { displayLanguage } = await send({ displayLanguage: draft.displayLanguage });
          updateCopies((now) => ({
            draft: { ...now.draft, displayLanguage },
            saved: { ...now.saved, displayLanguage },
          }));
          setLanguage(displayLanguage);
          notify(translate(displayLanguage, "settings.general.languageSaved"), "good");
        },
        { onFailure: () => setLanguage(saved.displayLanguage) },
      ),
  };
}

const isTrying = ({ draft, saved }: Copies): boolean => draft.displayLanguage !== saved.displayLanguage;

/** Another save returns the shop's language, and does not end the trial. */
export const withTriedLanguage = (reply: SettingsDetail, now: Copies): SettingsDetail =>
  isTrying(now) ? { ...reply, displayLanguage: now.draft.displayLanguage } : reply;
