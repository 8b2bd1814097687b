// What distant parts of the interface tell each other through the window.

export const refreshEvent = "orvela-pos-refresh";
export const addServiceEvent = "orvela-pos-add-service";
export const settingsRefreshEvent = "orvela-pos-settings-refresh";
/** The data have changed without this page, as when something has arrived from other tills. */
export const newsEvent = "orvela-pos-news";
/** The same, once it is known what the user may read now. See `hooks/use-news.ts`. */
export const readAgainEvent = "orvela-pos-read-again";
/** The service has written something, whoever asked for it: for pages that show what this till does in the background. */
export const writtenEvent = "orvela-pos-written";
/** The session takes requests again. */
export const unlockedEvent = "orvela-pos-unlocked";
/**
 * A scanner has ended a code where no field takes it. The detail is the code, or null where no page may have it. Whoever
 * takes it or reports it prevents the default, which says that nothing was done with it.
 */
export const strayScanEvent = "orvela-pos-stray-scan";
export const openTouchKeyboardEvent = "orvela-pos-touch-keyboard-open";
/** The field has all it needs. The keys are gone when this returns, so that the focus can move on. */
export const closeTouchKeyboardEvent = "orvela-pos-touch-keyboard-close";

export function emitWindowEvent(name: string, detail?: unknown): void {
  window.dispatchEvent(detail === undefined ? new Event(name) : new CustomEvent(name, { detail }));
}
