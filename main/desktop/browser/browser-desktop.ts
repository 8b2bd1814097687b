// Implements the desktop with the Chromium-family browser installed on the machine.
import { readFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Language } from "../../../shared/translations/index.ts";
import type { Answer } from "../../runtime/dispatcher.ts";
import { isTrainingMode } from "../../runtime/profile.ts";
import { stopOnQuit } from "../../runtime/quitting.ts";
import type {
  CompanionStart,
  Desktop,
  DesktopPrinter,
  HelperGone,
  ImageAnswer,
  MainWindowOptions,
  Message,
  OpenWindow,
  PreviewWindowOptions,
  PrintHead,
  PrintOutcome,
  PrintPage,
  SaveFileOptions,
  SecretProtection,
  Size,
  TransitionWindow,
  TransitionWindowOptions,
} from "../desktop.ts";
import { Emitter } from "../emitter.ts";
import { watchForResume } from "../resume-watch.ts";
import { claimInstance, type Instance } from "../single-instance.ts";
import { restartApplication, startCompanion } from "../start-application.ts";
import { startInstaller } from "../start-installer.ts";
import type { BrowserPrintDialog, System } from "../system.ts";
import { Browser, type BrowserOptions, type FirstPlace, imageScheme, interfaceOrigin } from "./browser.ts";
import type { AnswerPage, BrowserPage } from "./browser-page.ts";
import { readInterfaceFile } from "./interface-files.ts";
import { InterfacePage } from "./interface-page.ts";
import { keepLanguage, readLastLanguage, readLastLocale } from "./last-language.ts";
import { readLastPlace, saveLastPlace } from "./last-place.ts";
import { BrowserMainWindow } from "./main-window.ts";
import { messageHtml } from "./message-page.ts";
import { savedFileScript } from "./page-script.ts";
import { openPreview } from "./preview-window.ts";
import { BrowserPrintPage, PrintBrowser } from "./print-page.ts";
import { askForSaveFile } from "./save-dialog.ts";
import { StartupCover, scriptAddress } from "./startup-cover.ts";
import { centred, openSwitchWindow } from "./switch-window.ts";
import { WindowWatch } from "./window-watch.ts";

export interface BrowserDesktopOptions {
  system: System;
  /** The folder of the browser profile. */
  folder: string;
  /** The folder of the built interface, or the address of a development server. */
  interface: { folder: string } | { developmentServer: string };
  opensDebuggingPort: boolean;
}

/**
 * Shows the application in a browser window and keeps one first page that start-up, the main
 * window and messages share. `openAhead` may open that page early; whoever needs it later goes
 * through `#windowPage`, which reuses it while it is open and otherwise starts a browser again.
 * Pages can ask for data or images before the application is ready to answer, and then wait until
 * `answerRequests` and `serveImages` have been called. Side windows are opened from the first
 * page, and quiet printing has a browser of its own.
 */
export class BrowserDesktop implements Desktop {
  readonly #lastWindowClosed = new Emitter<void>();
  readonly #helperGone = new Emitter<HelperGone>();
  readonly #interfaceReady = new Emitter<number>();
  readonly #displaysChanged = new Emitter<void>();
  readonly onLastWindowClosed = this.#lastWindowClosed.subscribe;
  readonly onHelperGone = this.#helperGone.subscribe;
  readonly onInterfaceReady = this.#interfaceReady.subscribe;
  readonly onDisplaysChanged = this.#displaysChanged.subscribe;
  readonly onResume = watchForResume;
  readonly secrets: SecretProtection;

  readonly #options: BrowserDesktopOptions;
  /**
   * A promise rather than a function, so that a request from an early page waits instead of
   * failing.
   */
  readonly #requests = Promise.withResolvers<(channel: string, payload: unknown, page: number) => Promise<Answer>>();
  readonly #images = Promise.withResolvers<(address: string) => Promise<ImageAnswer>>();
  #browser: Browser | null = null;
  #printBrowser: PrintBrowser | null = null;
  /**
   * Kept as a promise, so that callers who come while the window is still opening share it.
   */
  #firstPage: Promise<BrowserPage> | null = null;
  #cover: StartupCover | null = null;
  #content: InterfacePage | null = null;
  #mainWindow: BrowserMainWindow | null = null;
  #mainWindowCount = 0;
  /**
   * Null until the main window is opened; from then on it is served as the page's icon.
   */
  #icon: string | null = null;
  /** Resolves to null if another process is the only instance. */
  #instance: Promise<Instance | null> | null = null;
  #onSecondStart = () => {};
  #relaunchArgs: readonly string[] | null = null;
  #installer: string | null = null;
  /**
   * Set once `stop` begins. Closing the browsers raises the same events as a user closing the
   * window or a crash, and these must then stay silent.
   */
  #isStopping = false;

  constructor(options: BrowserDesktopOptions) {
    this.#options = options;
    this.secrets = options.system.secrets;
  }

  /** Opening the window is the slowest step, so an empty one is opened before the rest of the application is loaded. */
  async openAhead(): Promise<void> {
    // Only the process that holds the claim opens a window. The opening isn't awaited; its outcome
    // stays in `#firstPage`.
    if (await this.claimSingleInstance(() => {}))
      void this.#openBrowser(emptyPage, readLastPlace(this.#options.folder));
  }

  /**
   * May be called more than once. The claim is made the first time and its answer reused, while
   * the callback of the latest call replaces the one before, such as the empty one from
   * `openAhead`.
   */
  async claimSingleInstance(onSecondStart: () => void): Promise<boolean> {
    const { folder, system } = this.#options;
    this.#onSecondStart = onSecondStart;
    // Reads the field at the moment of the second start, and so reaches a callback that was set
    // after the claim.
    this.#instance ??= claimInstance(folder, system.instanceAddress, () => this.#onSecondStart());
    const instance = await this.#instance;
    // An application that comes back by itself needs no other start.
    stopOnQuit(() => this.#relaunchArgs ?? this.#installer ?? instance?.makeStartsWait());
    return instance !== null;
  }

  async stop(): Promise<void> {
    this.#isStopping = true;
    // Both browsers must have closed before the claim is released and a successor starts, since
    // that one would use the same profile folder.
    await Promise.all([this.#browser?.close(), this.#printBrowser?.close()]);
    (await this.#instance)?.release();
    // If both were asked for, the installer wins and the restart is dropped.
    if (this.#installer) await startInstaller(this.#installer);
    else if (this.#relaunchArgs) await restartApplication(this.#relaunchArgs);
  }

  relaunchAfterStop(args: readonly string[]): void {
    this.#relaunchArgs = args;
  }
  installAfterStop(installer: string): void {
    this.#installer = installer;
  }

  async startCompanion({ args, windowFolder, environment }: CompanionStart): Promise<void> {
    // The companion's window opens in front of this one, and in its language.
    const place = readLastPlace(this.#options.folder);
    // Without a remembered place, nothing is written and the companion starts without one.
    if (place) saveLastPlace(windowFolder, place);
    // Awaited, so that the language is in the folder before the companion looks for it.
    await keepLanguage(windowFolder, this.shopLanguage());
    return startCompanion(args, { ...environment, ORVELA_POS_WINDOW_FOLDER: windowFolder });
  }

  /**
   * Lets waiting requests through. A promise resolves once, so a second call would change nothing.
   */
  answerRequests(answer: (channel: string, payload: unknown, page: number) => Promise<Answer>): void {
    this.#requests.resolve(answer);
  }
  serveImages(answer: (address: string) => Promise<ImageAnswer>): void {
    this.#images.resolve(answer);
  }

  async openTransitionWindow(options: TransitionWindowOptions): Promise<TransitionWindow> {
    // A switch gets a newly started browser that shows its page from the beginning, centred on the
    // last place if there is one. No cover is involved.
    if (options.purpose === "switch") {
      const last = readLastPlace(this.#options.folder);
      const page = this.#openBrowser(options.html, last && centred(options.size, last));
      return openSwitchWindow(await page, options);
    }
    // The window opens empty, because navigating from a transition page to the interface would flash. Start-up does not
    // wait for it to appear.
    const page = this.#windowPage();
    // Gets the promise, not the page, so the cover exists before the window does. It must be set
    // before `#contentOf` runs, which hands it to the interface page.
    this.#cover = new StartupCover(options.html, page);
    // The interface loads behind the cover. A failure is dropped here, because `openMainWindow`
    // asks for the window again and opens another if this one failed.
    void page.then((opened) => this.#contentOf(opened).load()).catch(() => {});
    return this.#cover;
  }

  /**
   * Takes over the page from start-up if it is still open, gives it its place and returns it
   * hidden. The watch has to start first, because the place is worked out from the work area that
   * it reports.
   */
  async openMainWindow(options: MainWindowOptions): Promise<BrowserMainWindow> {
    this.#icon = options.icon;
    const page = await this.#windowPage();
    const watch = new WindowWatch(page);
    await watch.start();
    const workArea = watch.workArea();
    const { bounds, minimumSize } = options.place(workArea);
    watch.minimumSize = minimumSize;
    // The title bar adds to the height. If there is no room for it, the window opens maximised, and leaves that room
    // when the user restores it.
    const isMaximised = workArea.height - bounds.height < titleBarHeight;
    // With a work area 768 high and a window of 740, 28 are left, less than the 40 of the title
    // bar. The place then starts 40 lower and is 700 high.
    const place = isMaximised
      ? { ...bounds, y: bounds.y + titleBarHeight, height: bounds.height - titleBarHeight }
      : bounds;
    // A window that should be maximised and already is stays untouched, as setting its bounds
    // would make it jump.
    if (!isMaximised || watch.state !== "maximised") {
      // The bounds come before maximising, so that they are what the window returns to when it is
      // restored.
      watch.setBounds(place);
      if (isMaximised) await page.maximise();
    }
    // Saves the restored bounds even for a maximised window, with the state beside them.
    saveLastPlace(this.#options.folder, { ...place, isMaximised });
    watch.displaysChanged.subscribe(() => this.#displaysChanged.emit());
    const window = new BrowserMainWindow({
      number: ++this.#mainWindowCount,
      content: this.#contentOf(page),
      watch,
      // Waits for the function given to `answerRequests`, then passes the request on unchanged.
      answer: async (...request) => (await this.#requests.promise)(...request),
      onInterfaceReady: (number) => this.#interfaceReady.emit(number),
      cover: this.#cover,
    });
    await window.hideUntilShown();
    this.#mainWindow = window;
    return window;
  }

  hasMainWindow(): boolean {
    // The field keeps a window that has been closed, so being set is not enough.
    return this.#mainWindow?.isOpen() ?? false;
  }

  async openPreviewWindow(options: PreviewWindowOptions): Promise<OpenWindow> {
    return openPreview(await this.#openSideWindow(options.size), options);
  }

  /**
   * Replaces whatever the first window shows, and opens one if there is none. The script puts its
   * own function in place of `close`, so the message's button ends the wait; if the window itself
   * goes, the script fails, and that ends it too.
   */
  async showMessage(message: Message): Promise<void> {
    const page = await this.#windowPage();
    await page.restore();
    await page.loadDocument(messageHtml(message, this.shopLanguage()));
    await page.focus();
    // Both the message's button and the window's close button dismiss it.
    await page.run("new Promise((done) => { globalThis.close = done; }).then(() => null)").catch(() => {});
  }

  async chooseSaveFile(options: SaveFileOptions): Promise<string | null> {
    const page = await this.#openSideWindow({ width: 640, height: 560 });
    // Closing the window counts as cancelling.
    const file = await askForSaveFile(page, options, {
      language: this.shopLanguage(),
      drives: this.#options.system.drives,
    }).catch((error) => {
      // The window is still there, so nobody cancelled and the failure is a real one.
      if (page.isOpen()) throw error;
      return null;
    });
    await page.close();
    return file;
  }

  async openAddress(address: string): Promise<void> {
    // Text that is no address gives an empty protocol, which is not in the list, so nothing opens.
    const protocol = URL.canParse(address) ? new URL(address).protocol : "";
    if (["http:", "https:", "mailto:"].includes(protocol)) this.#options.system.openAddress(address);
  }
  documentsFolder(): string {
    return this.#options.system.documentsFolder();
  }
  shopLanguage(): Language {
    // The folder remembers the language that the interface last reported, so it is known before
    // the database is open.
    return readLastLanguage(this.#options.folder);
  }

  listPrinters(): Promise<DesktopPrinter[]> {
    return this.#options.system.printers.list();
  }
  printHead(printer: string, rollWidthMicrons?: number): Promise<PrintHead> {
    return this.#options.system.printers.printHead(printer, rollWidthMicrons);
  }
  async openPrintPage(): Promise<PrintPage> {
    // Started at the first print and kept for the later ones until `stop`. Its own folder keeps
    // its profile apart from that of the visible window.
    this.#printBrowser ??= new PrintBrowser({
      ...this.#browserOptions(),
      folder: path.join(this.#options.folder, "printing"),
      opensDebuggingPort: false,
    });
    return new BrowserPrintPage({
      browser: this.#printBrowser,
      page: await this.#printBrowser.lendPage(),
      printers: this.#options.system.printers,
      // The fallback through the system's dialog needs a visible window, which this class opens
      // beside the main one.
      printWithDialog: (dialog, html, givenUp) => this.#printWithDialog(dialog, html, givenUp),
    });
  }

  async #printWithDialog(dialog: BrowserPrintDialog, html: string, givenUp: AbortSignal): Promise<PrintOutcome> {
    const page = await this.#openSideWindow({ width: 900, height: 700 });
    // A dialog that stayed open could still print a job that was reported as failed.
    givenUp.addEventListener("abort", () => void page.close());
    try {
      // If the job was given up while the window was opening, the listener above came too late to
      // hear it.
      givenUp.throwIfAborted();
      await page.loadDocument(html);
      // Read before printing, because a job counts as new only if its number is higher than this
      // one.
      const before = await dialog.lastJob();
      await page.run("print()");
      // The print dialog does not report whether anything was printed, so wait briefly for a new job.
      for (let waitedMs = 0; waitedMs <= maxJobDelayMs; waitedMs += 100) {
        // Checked at once and then every 100 ms up to 2000, which makes 21 looks over about two
        // seconds. No new job by then counts as cancelled.
        if ((await dialog.lastJob()) > before) return { sent: true };
        await wait(100);
      }
      return { sent: false, reason: "cancelled" };
    } finally {
      // Runs after success, cancelling and failure alike, so no print window is left behind.
      await page.close();
    }
  }

  /** Opens another window, centred on the first. */
  async #openSideWindow({ width, height }: Size): Promise<BrowserPage> {
    const opener = await this.#firstPage;
    // Fails if no browser was started or its first window has been closed, since a side window
    // needs an opener.
    if (!this.#browser || !opener?.isOpen()) throw new Error("No window is open");
    const { bounds } = await opener.place();
    // An opener at x = 100 and 1000 wide puts a window of 640 at 100 + 360 / 2 = 280.
    const left = Math.round(bounds.x + (bounds.width - width) / 2);
    // If the new window is taller than its opener, the offset is 0 and the top edges align, which
    // keeps its title bar from rising above the opener's.
    const top = Math.round(bounds.y + Math.max(0, bounds.height - height) / 2);
    const page = await this.#browser.openFrom(opener, `left=${left},top=${top},width=${width},height=${height}`);
    // The browser gives each window the size that it was started with.
    await page.setBounds({ x: left, y: top, width, height });
    return page;
  }

  #contentOf(page: BrowserPage): InterfacePage {
    // One interface page for each browser page: a second one would subscribe to the signals again.
    // After the window was reopened the page differs, and a new one takes its place.
    if (this.#content?.page === page) return this.#content;
    this.#content = new InterfacePage(page, this.#interfaceAddress(), this.#cover);
    this.#content.bridge.signals.subscribe(({ signal, value }) => {
      // Training mode leaves the remembered language alone.
      if (signal === "language shown" && !isTrainingMode()) void keepLanguage(this.#options.folder, value);
    });
    return this.#content;
  }

  /** Returns the existing window, or opens one. */
  async #windowPage(): Promise<BrowserPage> {
    // A first window that failed to open is treated like a closed one, and the next step tries
    // again.
    const page = await this.#firstPage?.catch(() => null);
    if (page?.isOpen()) return page;
    return this.#openBrowser(emptyPage, readLastPlace(this.#options.folder));
  }

  #openBrowser(html: string, place: FirstPlace | null): Promise<BrowserPage> {
    const options = this.#browserOptions();
    const browser = new Browser(options, html, place);
    // Stored before the window appears, so that `stop` can also close a browser that is still
    // starting.
    this.#browser = browser;
    let hasOpened = false;
    browser.lastPageClosed.subscribe(() => this.#emitLastWindowClosed());
    browser.ended.subscribe((exitCode) => {
      // Exit code 0 is a regular end, and during `stop` the end is intended. Anything else is
      // reported as a failure of the browser.
      if (exitCode !== 0 && !this.#isStopping) {
        this.#helperGone.emit({ type: "browser", reason: "ended unexpectedly", exitCode });
        // If a window did open before, the application has other ways to show the failure.
        if (!hasOpened) reportNoWindow(options.program);
      }
      this.#emitLastWindowClosed();
    });
    browser.pageGone.subscribe(({ page, reason, exitCode }) => {
      this.#helperGone.emit({ type: "page", reason, exitCode });
      // The main window learns which page it was, as the page may belong to a side window.
      this.#mainWindow?.reportPageGone(page, reason, exitCode);
    });
    browser.fileSaved.subscribe((file) => {
      // The notice is a courtesy: if the page has gone in the meantime, the file is saved all the
      // same.
      this.#content?.page.run(savedFileScript(file)).catch(() => {});
    });
    const firstPage = browser.firstPage();
    // The next caller that needs the window receives the failure.
    firstPage.then(
      () => {
        hasOpened = true;
      },
      () => {},
    );
    this.#firstPage = firstPage;
    return firstPage;
  }

  #browserOptions(): BrowserOptions {
    const { system, folder, opensDebuggingPort } = this.#options;
    const program = system.findBrowser();
    // Thrown before a browser or page is stored, so the fields keep what they had.
    if (!program) throw new Error("Orvela POS needs Chromium, Chrome or Edge, and none is installed");
    const answer = (address: string) => this.#answerPage(address);
    const saveFolder = system.documentsFolder();
    const locale = readLastLocale(folder);
    return { program, folder, flags: system.browserFlags, locale, saveFolder, opensDebuggingPort, answer };
  }

  #emitLastWindowClosed(): void {
    if (!this.#isStopping) this.#lastWindowClosed.emit();
  }

  #interfaceAddress(): string {
    const served = this.#options.interface;
    // A built interface has an origin of its own, whose requests `#answerPage` answers from the
    // folder.
    return "folder" in served ? `${interfaceOrigin}/` : served.developmentServer;
  }

  /**
   * The order of the checks matters. Images have their own scheme and come first; a development
   * server answers for itself; any other foreign origin gets null. What remains belongs to the
   * built interface, where the icon and the cover's script are made here and the rest is read from
   * the folder.
   */
  async #answerPage(address: string): ReturnType<AnswerPage> {
    if (address.startsWith(`${imageScheme}:`)) return (await this.#images.promise)(address);
    const { origin, pathname } = new URL(address);
    const served = this.#options.interface;
    if ("developmentServer" in served && origin === new URL(served.developmentServer).origin) return "pass";
    if (origin !== interfaceOrigin || !("folder" in served)) return null;
    // Before the main window has set an icon, the request falls through to the interface's files.
    if (pathname === "/favicon.ico" && this.#icon)
      return { status: 200, headers: { "content-type": "image/png" }, body: await readFile(this.#icon) };
    if (pathname === scriptAddress && this.#cover)
      return { status: 200, headers: { "content-type": "text/javascript" }, body: this.#cover.script() };
    return readInterfaceFile(served.folder, address);
  }
}

const maxJobDelayMs = 2000;
const titleBarHeight = 40;
/**
 * Has a title and a background from the start, so the window is neither nameless nor white while
 * it waits for content.
 */
const emptyPage = '<!doctype html><title>Orvela POS</title><body style="background:#f5f8fc">';

/** Without a window, the failure can only be reported on the terminal. */
function reportNoWindow(program: string): void {
  console.error(`Orvela POS could not open its window. Run ${program} in this terminal to see why.`);
  // Sets the code without ending the process, so the regular shutdown still runs.
  process.exitCode = 1;
}
