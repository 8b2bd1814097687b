import { useEffect, useRef, useState } from "react";
import { useWindowEvent } from "../../../shell/hooks/use-window-event.ts";
import { isEditableTarget } from "../../../shell/search-focus.ts";
import { isScannerBlocked, isStarting } from "../store/state.ts";
import { watch } from "../store/till.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { submitScannerValue } from "./scan-actions.ts";
import {
  focusScanField,
  focusScanLater,
  isScannerOverlayOpen,
  readScannerStatus,
  type ScannerStatus,
  scannerCaptureRoute,
} from "./scanner-focus.ts";
import { createScannerCaptureBuffer, type ScannerSettings } from "./scanner-keys.ts";

/** Where the shop has switched it on, a code is also taken while no field has the focus. */
export function useGlobalCapture(scanner: ScannerSettings): void {
  const till = useTill();
  useEffect(() => {
    if (!scanner.enabled || !scanner.globalCaptureEnabled) return;
    const buffer = createScannerCaptureBuffer(scanner);

    function capture(event: KeyboardEvent) {
      const blocked = isScannerBlocked(till.get());
      const route = scannerCaptureRoute(event.target, { pending: buffer.hasPendingInput(), blocked });
      if (route === "reset") buffer.reset();
      if (route !== "capture") return;
      const result = buffer.push(event, event.timeStamp);
      if (result.kind === "pass") return;
      event.preventDefault();
      event.stopPropagation();
      if (result.kind === "code") submitScannerValue(till, result.code);
      if (result.kind === "rejected") till.set({ error: till.t(`sales.posUi.scanner.${result.reason}`) });
    }

    const listening = new AbortController();
    window.addEventListener("keydown", capture, { capture: true, signal: listening.signal });
    window.addEventListener("blur", buffer.reset, { signal: listening.signal });
    // The keys were typed by hand, and have begun a search.
    window.addEventListener("input", buffer.reset, { signal: listening.signal });
    // A stray key from before a dialog or a sale must not spoil the first code after it.
    const stopResetting = watch(till, (state) => [isScannerBlocked(state)], buffer.reset);
    return () => {
      listening.abort();
      stopResetting();
    };
  }, [till, scanner]);
}

/** Follows the page and its focus. A focus that nothing holds any more goes back to the scan field. */
export function useScannerStatus(): ScannerStatus {
  const scanner = useTillValue((state) => state.settings.peripheralConfig.scanner);
  const blocked = useTillValue(isScannerBlocked);
  const isWaiting = useTillValue(isStarting);
  const [status, setStatus] = useState<ScannerStatus>("needsFocus");

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function update() {
      if (scanner.enabled && document.activeElement === document.body) focusScanField({ blocked });
      setStatus(readScannerStatus(scanner, blocked || isWaiting));
    }
    function schedule() {
      clearTimeout(timer);
      timer = setTimeout(update);
    }
    function takeFocusBack() {
      focusScanField({ blocked });
      schedule();
    }

    const listening = new AbortController();
    const { signal } = listening;
    for (const name of ["focusin", "focusout", "visibilitychange"])
      document.addEventListener(name, schedule, { signal });
    window.addEventListener("blur", schedule, { signal });
    window.addEventListener("focus", takeFocusBack, { signal });
    // The observer also sees the status strip change. That does not loop, since an unchanged status draws nothing.
    const observer = new MutationObserver(schedule);
    observer.observe(document.body, { childList: true, subtree: true });
    update();
    return () => {
      listening.abort();
      observer.disconnect();
      clearTimeout(timer);
    };
  }, [scanner, blocked, isWaiting]);
  return status;
}

/**
 * The next code may follow a closed dialog or payment panel at once, so the scan field takes the focus without a delay.
 * Only the suspension dialog gives it back to the button that opened it.
 */
export function useFocusAfterDialog(): void {
  const till = useTill();
  const blocked = useTillValue(isScannerBlocked);
  const dialog = useTillValue((state) => state.dialog?.kind);
  const isPaymentOpen = useTillValue((state) => state.entry !== null);
  const wasSuspending = useRef(false);
  useEffect(() => {
    if (!isPaymentOpen && !wasSuspending.current) {
      focusScanField({ blocked });
      // The touch keyboard goes a moment later than the dialog that it has served.
      if (!blocked && isScannerOverlayOpen()) till.refocusScanner();
    }
    wasSuspending.current = dialog === "suspension";
  }, [till, blocked, dialog, isPaymentOpen]);
}

/** After a press on anything but a field or the menu, the next code goes to the scan field. */
export function useFocusAfterPress(): void {
  const till = useTill();
  function returnToScanner({ target }: Event) {
    const isMenu = target instanceof Element && target.closest("[data-sidebar], .popup") !== null;
    if (isMenu || isEditableTarget(target) || !till.get().settings.peripheralConfig.scanner.enabled) return;
    focusScanLater(1, () => isScannerBlocked(till.get()));
  }
  useWindowEvent("pointerup", returnToScanner);
  // A finger gives a button the focus only after it is up. A click without a count comes from the keyboard.
  useWindowEvent("click", (event) => event.detail > 0 && returnToScanner(event));
}
