import type { Answer } from "../../runtime/dispatcher.ts";
import type { Bounds, LoadFailure, MainWindow, Size, WindowState } from "../desktop.ts";
import { Notice } from "../notice.ts";
import type { BrowserPage } from "./browser-page.ts";
import { errorNumber } from "./load-errors.ts";
import { PageBridge } from "./page-bridge.ts";
import type { Cover } from "./page-script.ts";
import type { WindowWatch } from "./window-watch.ts";

export interface MainWindowParts {
  /** Its number in requests. */
  number: number;
  page: BrowserPage;
  watch: WindowWatch;
  interfaceAddress: string;
  answer: (channel: string, payload: unknown, page: number) => Promise<Answer>;
  onInterfaceReady: (page: number) => void;
  /** The transition page while it is open; the window is seen through it. */
  cover: { isOpen(): boolean; moveOverInterface(): Cover; close(): Promise<void> } | null;
}

export class BrowserMainWindow implements MainWindow {
  readonly #firstPaint = new Notice<void>();
  readonly #interfaceLoaded = new Notice<void>();
  readonly #loadFailed = new Notice<LoadFailure>();
  readonly #pageGone = new Notice<{ reason: string; exitCode: number }>();
  readonly #bridgeFailed = new Notice<{ error: Error; file: string }>();
  readonly #addressAsked = new Notice<string>();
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
  readonly #bridge: PageBridge;
  #isShown = false;
  #isLoading = false;
  #paintedOnce = false;

  constructor(parts: MainWindowParts) {
    const { number, page, watch, interfaceAddress, answer } = parts;
    this.#parts = parts;
    this.page = number;
    this.onMoved = watch.moved.subscribe;
    this.onRestored = watch.restored.subscribe;
    this.onClosed = page.closed.subscribe;
    const origin = new URL(interfaceAddress).origin;
    this.#bridge = new PageBridge(page, origin, (channel, payload) => answer(channel, payload, number));
  }

  async prepare(): Promise<void> {
    const { page, watch } = this.#parts;
    this.#bridge.signals.subscribe(({ signal, value }) => {
      if (signal === "interface ready") this.#parts.onInterfaceReady(this.page);
      if (signal === "resized") void watch.look();
      if (signal === "transition closed") void this.uncover();
      if (signal === "address asked") this.#addressAsked.tell(String(value));
      if (signal === "bridge failed")
        this.#bridgeFailed.tell({ error: new Error(String(value)), file: "page-script.ts" });
    });
    page.on("Page.lifecycleEvent", ({ name, frameId }) => {
      if (name !== "firstPaint" || frameId !== page.id || this.#paintedOnce) return;
      this.#paintedOnce = true;
      this.#firstPaint.tell();
    });
    page.on("Page.frameNavigated", ({ frame }) => {
      // A load of our own answers for itself.
      if (frame.unreachableUrl && !this.#isLoading) this.#tellFailure("net::ERR_FAILED", frame.id === page.id);
    });
    await this.#bridge.install();
    if (!this.#isCovered()) await page.minimise();
  }

  #isCovered(): boolean {
    return this.#parts.cover?.isOpen() ?? false;
  }

  async loadInterface(): Promise<void> {
    const { page, cover, interfaceAddress } = this.#parts;
    if (cover?.isOpen()) await this.#bridge.cover(cover.moveOverInterface());
    this.#isLoading = true;
    const failure = await page.load(interfaceAddress);
    // A page that is loaded again shows itself at once.
    await this.#bridge.cover(null);
    this.#isLoading = false;
    if (failure) this.#tellFailure(failure, true);
    else if (page.isOpen()) this.#interfaceLoaded.tell();
  }

  #tellFailure(description: string, isMainFrame: boolean): void {
    this.#loadFailed.tell({ errorCode: errorNumber(description), description, isMainFrame });
  }

  loadDocument(html: string): Promise<void> {
    return this.#parts.page.loadDocument(html);
  }

  /** The transition page has gone. */
  async uncover(): Promise<void> {
    await this.#parts.cover?.close();
    if (!this.#isShown) await this.#parts.page.minimise().catch(() => {});
  }

  tellPageGone(page: BrowserPage, reason: string, exitCode: number): void {
    if (page === this.#parts.page) this.#pageGone.tell({ reason, exitCode });
  }

  isOpen(): boolean {
    return this.#parts.page.isOpen();
  }
  close(): Promise<void> {
    return this.#parts.page.close();
  }
  isShown(): boolean {
    return this.#isShown;
  }
  show(): void {
    if (this.#isShown) return;
    this.#isShown = true;
    if (!this.#isCovered()) this.restore();
  }
  restore(): void {
    void this.#parts.page.restore().then(
      () => this.#parts.watch.look(),
      () => {},
    );
  }
  focus(): void {
    void this.#parts.page.focus().catch(() => {});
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
  answerStayOpen(answer: () => boolean): void {
    this.#parts.page.asksToStay = answer;
  }
}
