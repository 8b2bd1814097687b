import { useEffect, useEffectEvent } from "react";
import { useAuth } from "./auth.tsx";
import { useI18n } from "./i18n.tsx";
import { useRuntimeSettings } from "./runtime-settings.tsx";

/**
 * Puts on the language that the shop has saved: at sign-in and when another one is saved. One that somebody is only
 * trying out on the settings page stays until then.
 */
export function ConfiguredLanguage() {
  const { setLanguage } = useI18n();
  const { token } = useAuth();
  const savedLanguage = useRuntimeSettings().settings?.displayLanguage;
  const putOn = useEffectEvent(setLanguage);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user's sign-in puts it on again
  useEffect(() => {
    if (savedLanguage) putOn(savedLanguage);
  }, [token, savedLanguage]);
  return null;
}
