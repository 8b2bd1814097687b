import { useEffect, useEffectEvent } from "react";
import { useAuth } from "./auth.tsx";
import { useI18n } from "./i18n.tsx";
import { useRuntimeSettings } from "./runtime-settings.tsx";

/**
 * Applies the shop's saved language at each sign-in and whenever another one is saved. A language that is only being
 * tried on the settings page is left alone until then.
 */
export function ConfiguredLanguage() {
  const { setLanguage } = useI18n();
  const { token } = useAuth();
  const savedLanguage = useRuntimeSettings().settings?.displayLanguage;
  const applyLanguage = useEffectEvent(setLanguage);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user's sign-in applies it again
  useEffect(() => {
    if (savedLanguage) applyLanguage(savedLanguage);
  }, [token, savedLanguage]);
  return null;
}
