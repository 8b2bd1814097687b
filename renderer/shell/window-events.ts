// What distant parts of the interface tell each other through the window.

export const refreshEvent = "orvela-pos-refresh";
export const addServiceEvent = "orvela-pos-add-service";
export const settingsRefreshEvent = "orvela-pos-settings-refresh";
/** A scanner has ended a code in a field that is meant for codes. */
export const fieldScanEvent = "orvela-pos-field-scan";
/** A scanner has ended a code where nothing takes it. */
export const strayScanEvent = "orvela-pos-stray-scan";
export const openTouchKeyboardEvent = "orvela-pos-touch-keyboard-open";

export function emitWindowEvent(name: string, detail?: unknown): void {
  window.dispatchEvent(detail === undefined ? new Event(name) : new CustomEvent(name, { detail }));
}
