import { useEffectEvent } from "react";
import { useLocation } from "react-router";
import { useI18n } from "../contexts/i18n.tsx";
import { useToast } from "../contexts/toast.tsx";
import { useWindowEvent } from "../hooks/use-window-event.ts";
import { closeTouchKeyboardEvent, emitWindowEvent, strayScanEvent } from "../window-events.ts";

/**
 * Takes each code that was scanned while no field for codes had the focus, as after typing a quantity, and names it. While
 * the page has no use for codes, a text keeps what is scanned into it.
 */
export function useStrayScan(onCode: (code: string) => unknown, hasUse = true): void {
  const { t } = useI18n();
  const notify = useToast();
  const { pathname } = useLocation();
  const takeCode = useEffectEvent(onCode);
  useWindowEvent(strayScanEvent, (event) => {
    const { detail: code } = event as CustomEvent<string | null>;
    // Whoever has chosen another page scans for that one, even if a busy computer still shows this one.
    const isLeft = window.location.hash.replace(/^#|\?.*/g, "") !== pathname;
    if (!code || isLeft || !hasUse) return;
    event.preventDefault();
    notify(t("common.messages.usedScan", { code }));
    // Until React has seen the field get its former text back, the page takes the code for an unsaved change.
    setTimeout(() => takeCode(code));
  });
}

/** For a page whose fields belong to one article each: what is typed after a scan must not count for the one before. */
export function leaveField(): void {
  emitWindowEvent(closeTouchKeyboardEvent);
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}
