/*
 * Joins one browser page, its bridge and the watch on its bounds into the main window that the
 * rest of the program handles. Page signals, load results and navigation events come in and leave
 * through emitters, while questions about size and state go to the watch. `#isShown` and the cover
 * decide together whether the window is minimised or restored: an open cover keeps it visible
 * before `show()` is called.
 */
import type { Answer } from "../../runtime/dispatcher.ts";
import type { Bounds, LoadFailure, MainWindow, Size, WindowState } from "../desktop.ts";
import { Emitter } from "../emitter.ts";
import { type BrowserPage, replacedLoad } from "./browser-page.ts";
import type { InterfacePage } from "./interface-page.ts";
import { errorNumber } from "./load-errors.ts";
import type { PageSignal } from "./page-script.ts";
import type { StartupCover } from "./startup-cover.ts";
import type { WindowWatch } from "./window-watch.ts";

export interface MainWindowParts {
  /** Identifies this window's page in requests. */
  number: number;
  content: InterfacePage;
  watch: WindowWatch;
  answer: (channel: string, payload: unknown, page: number) => Promise<Answer>;
  /**
   * Runs for each "interface ready" signal, which a reloaded interface can send again.
   */
  onInterfaceReady: (page: number) => void;
  /** The transition page while it is open. It makes the window visible before the interface is ready. */
  cover: StartupCover | null;
}

export class BrowserMainWindow implements MainWindow {
  readonly #firstPaint = new Emitter<void>();
  readonly #interfaceLoaded = new Emitter<void>();
  readonly #loadFailed = new Emitter<LoadFailure>();
  readonly #pageGone = new Emitter<{ reason: string; exitCode: number }>();
  readonly #bridgeFailed = new Emitter<{ error: Error; file: string }>();
  readonly #addressAsked = new Emitter<string>();
  /**
   * Field initialisers run in order, so the emitters have to stand above these lines.
   */
  readonly onFirstPaint = this.#firstPaint.subscribe;
  readonly onInterfaceLoaded = this.#interfaceLoaded.subscribe;
  readonly onLoadFailed = this.#loadFailed.subscribe;
  readonly onPageGone = this.#pageGone.subscribe;
  readonly onBridgeFailed = this.#bridgeFailed.subscribe;
  readonly onAddressAsked = this.#addressAsked.subscribe;
  readonly onMoved: MainWindow["onMoved"];
  readonly onRestored: MainWindow["onRestored"];
  readonly onClosed: MainWindow["onClosed"];

  readonly page: number;
  readonly #parts: MainWindowParts;
  readonly #page: BrowserPage;
  /**
   * Stays true after the first `show()`, even if the user minimises the window later.
   */
  #isShown = false;
  #hasReportedFailure = false;

  constructor(parts: MainWindowParts) {
    const { number, content, watch } = parts;
    this.#parts = parts;
    this.page = number;
    this.#page = content.page;
    this.onMoved = watch.moved.subscribe;
    this.onRestored = watch.restored.subscribe;
    this.onClosed = content.page.closed.subscribe;
    // Catches failures outside `loadInterface()`, such as a failed reload or frame. The event
    // gives no error name here, so they are all reported as ERR_FAILED, number -2.
    content.page.on("Page.frameNavigated", ({ frame }) => {
      if (frame.unreachableUrl && !this.#hasReportedFailure)
        this.#reportFailure("net::ERR_FAILED", frame.id === this.#page.id);
      // Any navigation clears the mark, so it silences one error page at most.
      this.#hasReportedFailure = false;
    });
  }

  async hideUntilShown(): Promise<void> {
    if (!this.#isCovered()) await this.#page.minimise();
  }

  #isCovered(): boolean {
    return this.#parts.cover?.isOpen() ?? false;
  }

  async loadInterface(): Promise<void> {
    const { content, answer } = this.#parts;
    content.speakWith({
      answer: (channel, payload) => answer(channel, payload, this.page),
      // The interface page takes `receive` off this object before calling it, so it must be an
      // arrow function that keeps `this`.
      receive: (signal, value) => this.#receive(signal, value),
    });
    // A promise also serves a paint that came before this call.
    void content.painted.then(() => this.#firstPaint.emit());
    const failure = await content.load();
    // Another document took the place of this load, so it counts neither as loaded nor as failed.
    if (failure === replacedLoad) return;
    // The browser's own error page loads next and must not be reported again.
    this.#hasReportedFailure = failure !== null;
    if (failure) this.#reportFailure(failure, true);
    else if (this.isOpen()) this.#interfaceLoaded.emit();
  }

  #receive(signal: PageSignal, value: unknown): void {
    if (signal === "interface ready") this.#parts.onInterfaceReady(this.page);
    if (signal === "resized") void this.#parts.watch.poll();
    if (signal === "transition closed") void this.#uncover();
    if (signal === "close asked") void this.close();
    if (signal === "address asked") this.#addressAsked.emit(String(value));
    if (signal === "bridge failed")
      this.#bridgeFailed.emit({ error: new Error(String(value)), file: "page-script.ts" });
  }

  #reportFailure(description: string, isMainFrame: boolean): void {
    // For example, "net::ERR_TIMED_OUT" gives -7, and a name that is not in the table gives -2.
    this.#loadFailed.emit({ errorCode: errorNumber(description), description, isMainFrame });
  }

  loadDocument(html: string): Promise<void> {
    return this.#page.loadDocument(html);
  }

  /** Called when the user closes the transition page. */
  async #uncover(): Promise<void> {
    await this.#parts.cover?.close();
    // Read after the wait, so a `show()` during the closing keeps the window from being minimised.
    if (!this.#isShown) await this.#page.minimise().catch(() => {});
  }

  reportPageGone(page: BrowserPage, reason: string, exitCode: number): void {
    if (page === this.#page) this.#pageGone.emit({ reason, exitCode });
  }

  isOpen(): boolean {
    return this.#page.isOpen();
  }
  close(): Promise<void> {
    return this.#page.close();
  }
  isShown(): boolean {
    return this.#isShown;
  }
  show(): void {
    if (this.#isShown) return;
    // Set even under an open cover, because `#uncover()` reads it to leave the window visible.
    this.#isShown = true;
    if (!this.#isCovered()) this.restore();
  }
  restore(): void {
    // The poll waits for the restored window, and a failed restore is ignored.
    void this.#page.restore().then(
      () => this.#parts.watch.poll(),
      () => {},
    );
  }
  focus(): void {
    void this.#page.focus().catch(() => {});
  }
  state(): WindowState {
    return this.#parts.watch.state;
  }
  bounds(): Bounds {
    return this.#parts.watch.bounds;
  }
  minimumSize(): Size {
    return this.#parts.watch.minimumSize;
  }
  workArea(): Bounds {
    return this.#parts.watch.workArea();
  }
  setBounds(bounds: Bounds): void {
    this.#parts.watch.setBounds(bounds);
  }
  setMinimumSize(size: Size): void {
    this.#parts.watch.minimumSize = size;
  }
}
