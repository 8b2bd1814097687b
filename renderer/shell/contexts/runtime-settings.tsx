import { createContext, type ReactNode, useContext, useMemo } from "react";
import type { LoginKeyboardPreferences, RuntimeSettings } from "../../../shared/settings/settings.ts";
import { errorMessage } from "../errors.ts";
import { handsAtRest } from "../hands.ts";
import { useInterval } from "../hooks/use-interval.ts";
import { useLatest } from "../hooks/use-latest.ts";
import { useNews } from "../hooks/use-news.ts";
import { useWindowEvent } from "../hooks/use-window-event.ts";
import { isSameValue } from "../same-value.ts";
import { service } from "../service.ts";
import { settingsRefreshEvent } from "../window-events.ts";
import { useAuth } from "./auth.tsx";

const followMs = 60_000;

interface RuntimeSettingsState {
  /** The shop's settings, for the session that is held now. */
  settings: RuntimeSettings | null;
  /** The touch keyboard's settings, which are also known while nobody is signed in. */
  keyboardPreferences: LoginKeyboardPreferences | null;
  currency: string | null;
  loading: boolean;
  error: string | null;
  refresh(): Promise<void>;
}

const RuntimeSettingsContext = createContext<RuntimeSettingsState | null>(null);

export function RuntimeSettingsProvider({ children }: { children: ReactNode }) {
  const { token, isSessionLocked } = useAuth();
  const latest = useLatest(token ? () => loadSettings(token) : null, [token], { ignoresNews: true });
  const signInKeyboard = useLatest(token ? null : () => service.settings.getLoginKeyboardPreferences(), [token], {
    ignoresNews: true,
  });
  useWindowEvent(settingsRefreshEvent, () => {
    void latest.reload();
    void signInKeyboard.reload();
  });

  const follow = (heldToken: string) => ({
    ask: () => service.settings.getRuntime({ token: heldToken }),
    show(settings: RuntimeSettings) {
      latest.patchData((old) => {
        const isNews = old.token === heldToken && !isSameValue(old.settings, settings);
        return isNews ? { token: heldToken, settings, failure: null } : old;
      });
      return true;
    },
  });
  /** Another till may have changed the shop's settings. */
  useNews(() => (token ? follow(token) : null));
  /** What the cloud lets this till do changes without news. What can't be read now is read at the next turn. */
  async function followInBackground({ ask, show }: ReturnType<typeof follow>) {
    const settings = await ask().catch(() => null);
    await handsAtRest();
    if (settings) show(settings);
  }
  useInterval(() => token && void followInBackground(follow(token)), token && !isSessionLocked ? followMs : null);

  const loaded = latest.data?.token === token ? latest.data : null;
  const { isLoading, reload } = latest;
  const signInPreferences = signInKeyboard.error ? null : signInKeyboard.data;
  const state = useMemo<RuntimeSettingsState>(() => {
    const settings = loaded?.settings ?? null;
    return {
      settings,
      keyboardPreferences: token ? settings : signInPreferences,
      currency: settings?.currency ?? null,
      loading: token !== null && (isLoading || !loaded),
      error: loaded?.failure && !isLoading ? errorMessage(loaded.failure) : null,
      refresh: async () => void (await reload()),
    };
  }, [token, loaded, isLoading, signInPreferences, reload]);
  return <RuntimeSettingsContext value={state}>{children}</RuntimeSettingsContext>;
}

/** The result carries its token, so that a new session never gets the settings of the previous one. */
async function loadSettings(token: string) {
  try {
    return { token, settings: await service.settings.getRuntime({ token }), failure: null };
  } catch (failure) {
    return { token, settings: null, failure };
  }
}

export function useRuntimeSettings(): RuntimeSettingsState {
  const state = useContext(RuntimeSettingsContext);
  if (!state) throw new Error("RuntimeSettingsProvider manquant.");
  return state;
}

/** The shop's currency, unless the caller has one of its own. */
export function useCurrency(own?: string): string {
  const shop = useContext(RuntimeSettingsContext);
  const currency = own ?? shop?.currency;
  if (!currency) throw new Error("Devise magasin indisponible.");
  return currency;
}
