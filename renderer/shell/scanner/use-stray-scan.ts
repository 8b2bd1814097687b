import { useLocation } from "react-router";
import { useWindowEvent } from "../hooks/use-window-event.ts";
import { strayScanEvent } from "../window-events.ts";

/** Takes each code that was scanned while no field for codes had the focus, as after typing a quantity. */
export function useStrayScan(onCode: (code: string) => void): void {
  const { pathname } = useLocation();
  useWindowEvent(strayScanEvent, (event) => {
    const { detail: code } = event as CustomEvent<string | null>;
    // Whoever has chosen another page scans for that one, even if a busy computer still shows this one.
    const isLeft = window.location.hash.replace(/^#|\?.*/g, "") !== pathname;
    if (!code || isLeft) return;
    event.preventDefault();
    onCode(code);
  });
}
