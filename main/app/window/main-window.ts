// The main window. It stays hidden until the interface is ready, and is kept inside its display.
import { fileURLToPath } from "node:url";
import { type Bounds, getDesktop, type LoadFailure, type MainWindow } from "../../desktop/desktop.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import { diagnosticHtml } from "./diagnostic-page.ts";
import { clampWindowBoundsToWorkArea, getInitialMainWindowBounds, getMainWindowMinimumSize } from "./window-bounds.ts";

const rendererReadyTimeoutMs = 30_000;
const icon = fileURLToPath(new URL("../../../resources/branding/orvela-pos-logo.png", import.meta.url));

export interface CreateWindowOptions {
  onRendererReady?: () => void;
  onRendererFailed?: () => void;
}
interface PendingRenderer {
  window: MainWindow;
  timeout: NodeJS.Timeout;
  onReady: (() => void) | undefined;
  onFailed: (() => void) | undefined;
}

/**
 * Windows whose interface has not yet reported, by page number. An entry means that the outcome is
 * still open; whoever removes it handles the outcome.
 */
const pendingRendererWindows = new Map<number, PendingRenderer>();
let mainWindow: MainWindow | null = null;

export const getMainWindow = (): MainWindow | null => mainWindow;

/**
 * Does nothing for a missing or closed window. A minimised window is restored and a hidden one
 * shown before it is focused.
 */
export function focusExistingWindow(window: MainWindow | null): void {
  if (!window?.isOpen()) return;
  if (window.state() === "minimised") window.restore();
  if (!window.isShown()) window.show();
  window.focus();
}

/** Resolves when the window exists; the interface loads in the background. */
export async function createWindow(options: CreateWindowOptions = {}): Promise<void> {
  const window = await getDesktop().openMainWindow({
    title: "Orvela POS",
    icon,
    place: (workArea) => ({
      bounds: getInitialMainWindowBounds(workArea),
      minimumSize: getMainWindowMinimumSize(workArea),
    }),
  });
  mainWindow = window;
  const stopFitting = keepInsideItsDisplay(window);
  // The deadline and the listeners are set up before loadInterface, so that an early failure or
  // ready signal finds them in place.
  awaitRenderer(window, options);
  reportPage(window);
  window.onClosed(() => {
    stopFitting();
    // Also stops the deadline, so a window closed while still loading reports no failure 30
    // seconds later.
    clearPendingRenderer(window.page);
    // A newer window may have taken this one's place, and closing the old one must not forget it.
    if (mainWindow === window) mainWindow = null;
  });
  void window.loadInterface();
}

/**
 * Returns the function that ends the listening for display changes. The work area is read anew at
 * each event, since the window may have moved to another display.
 */
function keepInsideItsDisplay(window: MainWindow): () => void {
  const fit = () => syncMainWindowBounds(window, window.workArea());
  window.onRestored(fit);
  // While the window is dragged, it keeps its position and is only shrunk to fit.
  window.onMoved(() => syncMainWindowBounds(window, window.workArea(), { reposition: false }));
  return getDesktop().onDisplaysChanged(fit);
}

export function syncMainWindowBounds(window: MainWindow, workArea: Bounds, { reposition = true } = {}): void {
  if (!window.isOpen()) return;
  const smallest = getMainWindowMinimumSize(workArea);
  const current = window.minimumSize();
  // The minimum is adapted first, and in every window state: on a work area 728 high, a minimum of
  // 760 would contradict the size set below.
  if (smallest.width !== current.width || smallest.height !== current.height) window.setMinimumSize(smallest);
  // Maximised and minimised windows keep their bounds; onRestored calls this again later.
  if (window.state() !== "normal") return;
  const bounds = window.bounds();
  const inside = clampWindowBoundsToWorkArea(bounds, workArea);
  const fitted = reposition ? inside : { ...inside, x: bounds.x, y: bounds.y };
  // A window that already fits gets no setBounds call, so a move event caused by the fitting finds
  // nothing left to change.
  const changed = (["x", "y", "width", "height"] as const).some((side) => fitted[side] !== bounds[side]);
  if (changed) window.setBounds(fitted);
}

function awaitRenderer(window: MainWindow, options: CreateWindowOptions): void {
  // Ready, failure and closing all clear this timer. Once it has fired, the record is gone, and a
  // ready signal that comes later is ignored.
  const timeout = setTimeout(() => {
    const pending = clearPendingRenderer(window.page);
    if (!pending) return;
    void technicalLogger.error({
      category: "renderer",
      event: "renderer.ready_timeout",
      message: "The renderer did not confirm application readiness before the deadline.",
      data: { timeoutMs: rendererReadyTimeoutMs },
    });
    pending.onFailed?.();
  }, rendererReadyTimeoutMs);
  pendingRendererWindows.set(window.page, {
    window,
    timeout,
    onReady: options.onRendererReady,
    onFailed: options.onRendererFailed,
  });
}

/** Removes and returns the pending record, so that only the first of ready, failure and time-out is handled. */
function clearPendingRenderer(page: number): PendingRenderer | undefined {
  const pending = pendingRendererWindows.get(page);
  clearTimeout(pending?.timeout);
  pendingRendererWindows.delete(page);
  return pending;
}

let listensForReady = false;

export function registerRendererReadyChannel(): void {
  // The listener serves the pages of all windows, so a second registration would be superfluous.
  if (listensForReady) return;
  listensForReady = true;
  getDesktop().onInterfaceReady((page) => {
    // Ignores pages that are unknown, already handled or closed. A page that reports ready twice
    // is therefore shown and logged once.
    if (!pendingRendererWindows.get(page)?.window.isOpen()) return;
    const pending = clearPendingRenderer(page);
    pending?.window.show();
    pending?.window.focus();
    void technicalLogger.info({
      category: "window",
      event: "main_window.opened",
      message: "The renderer confirmed that the main application interface is ready.",
    });
    pending?.onReady?.();
  });
}

function reportPage(window: MainWindow): void {
  window.onFirstPaint(() => {
    void technicalLogger.info({
      category: "window",
      event: "main_window.surface_ready",
      message: "The main window surface loaded and is awaiting renderer readiness confirmation.",
    });
  });
  window.onInterfaceLoaded(() => {
    void technicalLogger.info({
      category: "renderer",
      event: "renderer.navigation_loaded",
      message: "The renderer document loaded and is awaiting its application readiness signal.",
    });
  });
  window.onPageGone(({ reason, exitCode }) => {
    void technicalLogger.error({
      category: "renderer",
      event: "renderer.process_gone",
      message: "The renderer process terminated.",
      data: { reason, exitCode },
    });
  });
  window.onBridgeFailed(({ error, file }) => {
    void technicalLogger.error({
      source: "bridge",
      category: "renderer",
      event: "bridge.failed",
      message: "The bridge script failed in the page.",
      error,
      data: { file },
    });
  });
  window.onAddressAsked((address) => void getDesktop().openAddress(address));
  const showDiagnosis = diagnosisOnce(window);
  window.onLoadFailed((failure) => {
    // A frame inside the page may fail without the interface being lost.
    if (!failure.isMainFrame) return;
    void technicalLogger.error({
      category: "renderer",
      event: "renderer.did_fail_load",
      message: "The main renderer failed to load.",
      error: new Error(failure.description),
      data: { errorCode: failure.errorCode, isMainFrame: failure.isMainFrame },
    });
    void showDiagnosis(failure);
  });
}

/**
 * Shows the diagnostic page at most once per window. The flag is set before the wait, so that a
 * failure to load the diagnostic page itself does not start another round.
 */
function diagnosisOnce(window: MainWindow): (failure: LoadFailure) => Promise<void> {
  let shown = false;
  return async ({ errorCode }) => {
    if (shown || !window.isOpen()) return;
    shown = true;
    // Taken before the wait, so that the deadline cannot report the same failure too. If the
    // interface had already been ready, there is no record and onFailed is not called.
    const pending = clearPendingRenderer(window.page);
    await window.loadDocument(diagnosticHtml(errorCode, getDesktop().shopLanguage()));
    // The window may have been closed while the document loaded.
    if (window.isOpen()) window.show();
    pending?.onFailed?.();
  };
}
