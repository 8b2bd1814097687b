// A desktop for tests. It draws nothing, records what was shown, opened and asked, and lets the test act as the user.
import type { Language } from "../../shared/translations/index.ts";
import type { Answer } from "../runtime/dispatcher.ts";
import type {
  Bounds,
  CompanionStart,
  Desktop,
  DesktopPrinter,
  HelperGone,
  ImageAnswer,
  LoadFailure,
  MainWindow,
  MainWindowOptions,
  Message,
  OpenWindow,
  PreviewWindowOptions,
  PrintOrder,
  PrintOutcome,
  PrintPage,
  SaveFileOptions,
  SecretProtection,
  Size,
  TransitionWindow,
  TransitionWindowOptions,
  WindowState,
} from "./desktop.ts";
import { unknownPrintHead } from "./desktop.ts";
import { Emitter } from "./emitter.ts";

/**
 * The part that all fake windows share: a window starts open, and closing it is final, since
 * nothing sets the flag back.
 */
class FakeWindow implements OpenWindow {
  readonly closed = new Emitter<void>();
  /**
   * `subscribe` is an arrow function bound to its emitter, so it can be handed out as a plain
   * field. The emitter itself stays public for the test to fire.
   */
  readonly onClosed = this.closed.subscribe;
  #isOpen = true;

  isOpen() {
    return this.#isOpen;
  }
  async close() {
    if (!this.#isOpen) return;
    // Cleared before the event, so a listener that asks `isOpen()` gets false, and one that calls
    // `close()` again returns above without a second event.
    this.#isOpen = false;
    this.closed.emit();
  }
}

/**
 * The methods only record or return state, and the test emits the events itself. Moving the window
 * with `setBounds`, for example, emits no `moved`; `restore` is the exception and emits
 * `restored`.
 */
export class FakeMainWindow extends FakeWindow implements MainWindow {
  readonly moved = new Emitter<void>();
  readonly restored = new Emitter<void>();
  readonly firstPaint = new Emitter<void>();
  readonly interfaceLoaded = new Emitter<void>();
  readonly loadFailed = new Emitter<LoadFailure>();
  readonly pageGone = new Emitter<{ reason: string; exitCode: number }>();
  readonly bridgeFailed = new Emitter<{ error: Error; file: string }>();
  readonly addressAsked = new Emitter<string>();
  readonly onMoved = this.moved.subscribe;
  readonly onRestored = this.restored.subscribe;
  readonly onFirstPaint = this.firstPaint.subscribe;
  readonly onInterfaceLoaded = this.interfaceLoaded.subscribe;
  readonly onLoadFailed = this.loadFailed.subscribe;
  readonly onPageGone = this.pageGone.subscribe;
  readonly onBridgeFailed = this.bridgeFailed.subscribe;
  readonly onAddressAsked = this.addressAsked.subscribe;

  /** "interface", or the text of a document shown in its place. */
  content: string | null = null;
  /**
   * Closing the window doesn't reset this, so a test that needs to know whether it is still there
   * has to ask `isOpen()`.
   */
  shown = false;
  focusCount = 0;
  windowState: WindowState = "normal";
  currentBounds: Bounds;
  smallest: Size;
  currentWorkArea: Bounds;

  readonly page: number;
  readonly options: MainWindowOptions;

  constructor(page: number, options: MainWindowOptions, workArea: Bounds) {
    super();
    this.page = page;
    this.options = options;
    // The placement is worked out once, from the work area at opening. A later change of the
    // desktop's `workArea` doesn't reach this window; the test sets `currentWorkArea` for that.
    const { bounds, minimumSize } = options.place(workArea);
    this.currentBounds = bounds;
    this.smallest = minimumSize;
    this.currentWorkArea = workArea;
  }

  /**
   * Resolves without emitting `interfaceLoaded` or `firstPaint`, so the test decides when, and
   * whether, these follow.
   */
  async loadInterface() {
    this.content = "interface";
  }
  async loadDocument(html: string) {
    this.content = html;
  }
  isShown() {
    return this.shown;
  }
  show() {
    this.shown = true;
  }
  focus() {
    this.focusCount += 1;
  }
  restore() {
    // Set before the event, so that a listener reading `state()` already gets "normal".
    this.windowState = "normal";
    this.restored.emit();
  }
  state() {
    return this.windowState;
  }
  bounds() {
    return this.currentBounds;
  }
  minimumSize() {
    return this.smallest;
  }
  workArea() {
    return this.currentWorkArea;
  }
  /**
   * The bounds are taken as given and aren't held to the minimum size, so a test sees exactly what
   * the caller asked for.
   */
  setBounds(bounds: Bounds) {
    this.currentBounds = bounds;
  }
  setMinimumSize(size: Size) {
    this.smallest = size;
  }
}

class FakeTransitionWindow extends FakeWindow implements TransitionWindow {
  /**
   * Calls in the order they were made. The argument is kept by reference, so a later change to the
   * same object shows here too.
   */
  readonly calls: { functionName: string; argument: unknown }[] = [];
  readonly options: TransitionWindowOptions;

  constructor(options: TransitionWindowOptions) {
    super();
    this.options = options;
  }
  keepInFront() {}
  async call(functionName: string, argument: unknown) {
    this.calls.push({ functionName, argument });
  }
}

class FakePreviewWindow extends FakeWindow {
  readonly options: PreviewWindowOptions;

  constructor(options: PreviewWindowOptions) {
    super();
    this.options = options;
  }
}

/**
 * Keeps what it was given and leaves the answers to the desktop that opened it. `answerScript` and
 * `answerPrint` are looked up at each call, so a test can replace them while the page is open.
 */
export class FakePrintPage extends FakeWindow implements PrintPage {
  readonly pageGone = new Emitter<void>();
  readonly onPageGone = this.pageGone.subscribe;
  html = "";
  readonly scripts: string[] = [];
  readonly orders: PrintOrder[] = [];
  readonly #desktop: FakeDesktop;

  constructor(desktop: FakeDesktop) {
    super();
    this.#desktop = desktop;
  }
  async load(html: string) {
    this.html = html;
  }
  async run(script: string) {
    this.scripts.push(script);
    return this.#desktop.answerScript(script);
  }
  async print(order: PrintOrder) {
    // Recorded before the answer is asked for, so an order is on the list even when `answerPrint`
    // throws or never settles.
    this.orders.push(order);
    return this.#desktop.answerPrint(order);
  }
}

export class FakeDesktop implements Desktop {
  /** Set by the test. */
  isFirstInstance = true;
  workArea: Bounds = { x: 0, y: 0, width: 1920, height: 1040 };
  printers: DesktopPrinter[] = [];
  /** The file that the user chooses next; null cancels. */
  saveFile: string | null = null;
  answerScript: (script: string) => unknown = () => null;
  /**
   * By default every order succeeds. A test can return a promise to hold a print job open, or an
   * outcome with a reason to let it fail.
   */
  answerPrint: (order: PrintOrder) => PrintOutcome | Promise<PrintOutcome> = () => ({ sent: true });
  folder = "/home/till/Documents";
  language: Language = "fr";

  /** Recorded for the test to check. */
  readonly mainWindows: FakeMainWindow[] = [];
  readonly transitionWindows: FakeTransitionWindow[] = [];
  readonly previewWindows: FakePreviewWindow[] = [];
  readonly printPages: FakePrintPage[] = [];
  readonly messages: Message[] = [];
  readonly saveQuestions: SaveFileOptions[] = [];
  readonly openedAddresses: string[] = [];
  readonly companions: CompanionStart[] = [];
  /**
   * Stays null until a relaunch is asked for, which tells "not asked" from "asked with no
   * arguments". A later call replaces the earlier arguments.
   */
  relaunchArgs: readonly string[] | null = null;
  installer: string | null = null;
  stopped = false;

  /** Events that the test emits, for example `desktop.resumed.emit()`. */
  readonly lastWindowClosed = new Emitter<void>();
  readonly helperGone = new Emitter<HelperGone>();
  readonly interfaceReady = new Emitter<number>();
  readonly displaysChanged = new Emitter<void>();
  readonly resumed = new Emitter<void>();
  readonly onLastWindowClosed = this.lastWindowClosed.subscribe;
  readonly onHelperGone = this.helperGone.subscribe;
  readonly onInterfaceReady = this.interfaceReady.subscribe;
  readonly onDisplaysChanged = this.displaysChanged.subscribe;
  readonly onResume = this.resumed.subscribe;
  /** Simulates a second start of the application on the same data directory. */
  secondStart = () => {};

  /**
   * Refuses every channel until `answerRequests` puts the real handler here; the test then calls
   * this field in the place of a page.
   */
  request: (channel: string, payload: unknown, page: number) => Promise<Answer> = async (channel) => ({
    refusal: `No handler registered for '${channel}'`,
  });
  image: (address: string) => Promise<ImageAnswer> = async () => ({ status: 404, headers: {}, body: "" });

  /**
   * Reversing the bytes is enough to tell a protected secret from its plain text in a test: "abc"
   * is kept as "cba".
   */
  readonly secrets: SecretProtection & { available: boolean } = {
    available: true,
    // Reads the flag through `this`, so it has to be called on `secrets`. The flag changes only
    // this answer; `protect` and `reveal` go on working when it is false.
    async isAvailable() {
      return this.available;
    },
    protect: async (secret) => Buffer.from(secret, "utf8").reverse(),
    // `reverse` works in place, and `Buffer.from` copies the bytes first. Without the copy the
    // caller's secret would be turned round, and a second reveal would give the wrong text.
    reveal: async (secret) => Buffer.from(secret).reverse().toString("utf8"),
  };

  async claimSingleInstance(onSecondStart: () => void) {
    // Kept even when the claim is about to fail, so `secondStart()` calls the latest callback in
    // either case.
    this.secondStart = onSecondStart;
    return this.isFirstInstance;
  }
  async stop() {
    this.stopped = true;
  }
  relaunchAfterStop(args: readonly string[]) {
    this.relaunchArgs = args;
  }
  installAfterStop(installer: string) {
    this.installer = installer;
  }
  async startCompanion(start: CompanionStart) {
    this.companions.push(start);
  }
  answerRequests(answer: FakeDesktop["request"]) {
    this.request = answer;
  }
  serveImages(answer: FakeDesktop["image"]) {
    this.image = answer;
  }
  async openMainWindow(options: MainWindowOptions) {
    // Pages are numbered from 1 in the order of opening. Closed windows stay on the list, so a
    // window opened after closing the first is page 2 and no number is used twice.
    return added(this.mainWindows, new FakeMainWindow(this.mainWindows.length + 1, options, this.workArea));
  }
  /** A shop that is tested without a window counts as having one. */
  hasMainWindow() {
    // Only the window opened last counts: once it is closed the answer is false, even if an
    // earlier one is still open.
    return this.mainWindows.at(-1)?.isOpen() ?? true;
  }
  async openTransitionWindow(options: TransitionWindowOptions) {
    return added(this.transitionWindows, new FakeTransitionWindow(options));
  }
  async openPreviewWindow(options: PreviewWindowOptions) {
    return added(this.previewWindows, new FakePreviewWindow(options));
  }
  async showMessage(message: Message) {
    this.messages.push(message);
  }
  async chooseSaveFile(options: SaveFileOptions) {
    this.saveQuestions.push(options);
    return this.saveFile;
  }
  async openAddress(address: string) {
    this.openedAddresses.push(address);
  }
  documentsFolder() {
    return this.folder;
  }
  shopLanguage() {
    return this.language;
  }
  async listPrinters() {
    return this.printers;
  }
  async printHead() {
    // Only the resolution is known; the other fields keep the values of an unknown print head.
    return { ...unknownPrintHead, dotsPerInch: 203 };
  }
  async openPrintPage() {
    return added(this.printPages, new FakePrintPage(this));
  }
}

/**
 * Returns the item, so that opening a window and recording it fit in one expression and the test
 * holds the same object as the caller.
 */
function added<T>(list: T[], item: T): T {
  list.push(item);
  return item;
}
