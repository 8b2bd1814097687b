import { useWindowEvent } from "../hooks/use-window-event.ts";
import { strayScanEvent } from "../window-events.ts";

/** Takes each code that was scanned while no field for codes had the focus, as after typing a quantity. */
export function useStrayScan(onCode: (code: string) => void): void {
  useWindowEvent(strayScanEvent, (event) => {
    const { detail: code } = event as CustomEvent<string | null>;
    if (!code) return;
    event.preventDefault();
    onCode(code);
  });
}
