import { useAuth } from "../contexts/auth.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { TouchKeyboard } from "./touch-keyboard.tsx";

/** Serves every page where the shop wants it; the lock card has a keyboard of its own. */
export function ConfiguredTouchKeyboard() {
  const { isSessionLocked } = useAuth();
  const { settings } = useRuntimeSettings();
  if (!settings?.touchKeyboardEnabled || isSessionLocked) return null;
  return <TouchKeyboard layout={settings.touchKeyboardLayout} />;
}
