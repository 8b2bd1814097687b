// One browser process with its own profile. Its windows have no tabs or address bar.
import type { Protocol } from "devtools-protocol";
import type { SavedFile } from "../../../shared/runtime/saved-file.ts";
import { callText } from "../../runtime/page-function.ts";
import type { Bounds } from "../desktop.ts";
import { Emitter } from "../emitter.ts";
import { type AnswerPage, BrowserPage, type PageResponse } from "./browser-page.ts";
import { prepareProfile } from "./browser-profile.ts";
import { disableBrowserFeatures, writeFirstDocument } from "./page-script.ts";
import { BrowserPipe } from "./pipe.ts";

export const interfaceOrigin = "https://orvela-pos.local";
export const imageScheme = "orvela-pos-image";

export interface BrowserOptions {
  program: string;
  /** Where the browser keeps its profile. */
  folder: string;
  flags: readonly string[];
  /** The language of what the browser itself shows, such as "pt-PT". */
  locale: string;
  /** The folder for downloads. */
  saveFolder: string;
  /** Lets tests drive the windows from outside. */
  opensDebuggingPort: boolean;
  answer: AnswerPage;
}
export interface FirstPlace extends Bounds {
  isMaximised?: boolean;
}

export const unusedBrowserFeatures = [
  "Translate",
  "MediaRouter",
  "OptimizationHints",
  // The browser would prepare the pop-ups of its address bar for each new window, in a process of their own.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "WebUIOmniboxFullPopup",
  "PreloadTopChromeWebUI",
  // In a process of its own, the receipt preview could not load the logo: only the page's own requests are intercepted.
  "IsolateSandboxedIframes",
];

/** Date fields and calendars follow the page's `lang`, and with it a change of language, instead of the browser's own. */
export const pageLanguageFlag = "--enable-features=LangAttributeAwareFormControlUI";

/**
 * Until a window has its first document, the browser names it after the address that it was started with: an underscore,
 * and what stands before the question mark.
 */
const windowName = "Orvela POS";

const flags = [
  // A key ring that asks for a password would hold up the start.
  "--password-store=basic",
  // Removes the browser's commands, such as those for its settings, its history and new windows.
  "--force-app-mode",
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-breakpad",
  `--disable-features=${unusedBrowserFeatures.join(",")}`,
  pageLanguageFlag,
  // A dead proxy blocks the browser's own network traffic. Requests of our pages are intercepted before they reach it.
  "--proxy-server=127.0.0.1:9",
];

const interceptedAddresses: Protocol.Fetch.RequestPattern[] = [
  { urlPattern: `${interfaceOrigin}/*` },
  { urlPattern: `${imageScheme}:*` },
  // Intercepts every navigation of a window.
  { urlPattern: "*", resourceType: "Document" },
];

export class Browser {
  readonly ended = new Emitter<number>();
  readonly pageGone = new Emitter<{ page: BrowserPage; reason: string; exitCode: number }>();
  readonly lastPageClosed = new Emitter<void>();
  readonly fileSaved = new Emitter<SavedFile>();
  readonly pages = new Map<string, BrowserPage>();
  readonly #options: BrowserOptions;
  readonly #pipe: BrowserPipe;
  readonly #awaited: ((page: BrowserPage) => void)[] = [];
  readonly #firstDocument: string;

  /** Opens at once with a first window that shows this document. */
  constructor(options: BrowserOptions, firstDocument: string, place: FirstPlace | null) {
    this.#options = options;
    // Writing it into the page removes what listens there.
    this.#firstDocument = `${firstDocument}<script>${callText(disableBrowserFeatures)}</script>`;
    prepareProfile(options.folder, options.saveFolder);
    // On Linux the browser takes its language from the environment, elsewhere from the flag.
    const environment = { ...process.env, LANGUAGE: options.locale.replace("-", "_") };
    this.#pipe = new BrowserPipe(options.program, environment, [
      ...options.flags,
      ...flags,
      `--lang=${options.locale}`,
      `--user-data-dir=${options.folder}`,
      ...(options.opensDebuggingPort ? ["--remote-debugging-port=0"] : []),
      ...(place ? [`--window-position=${place.x},${place.y}`, `--window-size=${place.width},${place.height}`] : []),
      ...(place?.isMaximised ? ["--start-maximized"] : []),
      `--app=data:${windowName}?,`,
    ]);
    this.#pipe.ended.subscribe((code) => {
      this.ended.emit(code);
      for (const targetId of [...this.pages.keys()]) this.#forget(targetId);
    });
    this.#pipe.on("Target.attachedToTarget", (attached) => this.#attach(attached));
    // Its tools would let anybody at the till read what the next user types.
    for (const event of ["Target.targetCreated", "Target.targetInfoChanged"] as const) {
      this.#pipe.on(event, ({ targetInfo: { url, targetId } }) => {
        if (!url.startsWith("devtools:")) return;
        this.#pipe.sendAndForget("Target.closeTarget", { targetId });
        for (const page of this.pages.values()) page.recover();
      });
    }
    this.#pipe.on("Target.detachedFromTarget", ({ targetId = "" }) => this.#forget(targetId));
    this.#pipe.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      const page = this.pages.get(targetId);
      if (page) this.pageGone.emit({ page, reason: status, exitCode: errorCode });
    });
    this.#pipe.on("Fetch.requestPaused", (request) => void this.#answer(request));
    this.#reportSavedFiles();
  }

  isOpen(): boolean {
    return this.#pipe.isOpen();
  }

  /** Resolves to the first window. Rejects if the browser fails to open it. */
  firstPage(): Promise<BrowserPage> {
    const page = this.#nextPage();
    this.#pipe.sendAndForget("Fetch.enable", { patterns: interceptedAddresses });
    this.#pipe.sendAndForget("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true });
    this.#pipe.sendAndForget("Target.setDiscoverTargets", { discover: true });
    this.#pipe.sendAndForget("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
    return page;
  }

  /** Opens another window from an existing one. The new page gets no reference to its opener. */
  async openFrom(opener: BrowserPage, features: string): Promise<BrowserPage> {
    const page = this.#nextPage();
    await opener.runAsUser(`void open("about:blank", "_blank", ${JSON.stringify(`noopener,popup,${features}`)})`);
    return page;
  }

  /** Opens another page in a headless browser. */
  async openHeadlessPage(): Promise<BrowserPage> {
    const page = this.#nextPage();
    await this.#pipe.send("Target.createTarget", { url: "about:blank" });
    return page;
  }

  async close(): Promise<void> {
    if (!this.isOpen()) return;
    const ended = new Promise<void>((resolve) => this.ended.subscribe(() => resolve()));
    const timeout = setTimeout(() => this.#pipe.kill(), 5000);
    this.#pipe.sendAndForget("Browser.close");
    await ended;
    clearTimeout(timeout);
  }

  /** For a browser that answers nothing any more. */
  kill(): void {
    this.#pipe.kill();
  }

  #nextPage(): Promise<BrowserPage> {
    return new Promise((resolve, reject) => {
      const stop = this.ended.subscribe((code) => reject(new Error(`The browser ended with code ${code}`)));
      this.#awaited.push((page) => {
        stop();
        resolve(page);
      });
    });
  }

  #attach({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): void {
    const { type, targetId } = targetInfo;
    const awaited = type === "page" ? this.#awaited.shift() : undefined;
    if (awaited) {
      const page = new BrowserPage(this.#pipe, sessionId, targetId);
      this.pages.set(targetId, page);
      page.prepare();
      const source = callText(writeFirstDocument, this.#firstDocument, windowName);
      page.sendAndForget("Page.addScriptToEvaluateOnNewDocument", { source, runImmediately: true });
      awaited(page);
    }
    this.#pipe.sendAndForget("Runtime.runIfWaitingForDebugger", undefined, sessionId);
    // Close any window that the service did not open.
    if (type === "page" && !awaited) this.#pipe.sendAndForget("Target.closeTarget", { targetId });
  }

  #forget(targetId: string): void {
    const page = this.pages.get(targetId);
    this.pages.delete(targetId);
    if (!page) return;
    page.markClosed();
    if (this.pages.size === 0) this.lastPageClosed.emit();
  }

  #reportSavedFiles(): void {
    const addresses = new Map<string, string>();
    this.#pipe.on("Browser.downloadWillBegin", ({ guid, url }) => addresses.set(guid, url));
    this.#pipe.on("Browser.downloadProgress", ({ guid, state }) => {
      const address = addresses.get(guid);
      if (state === "inProgress" || address === undefined) return;
      addresses.delete(guid);
      this.fileSaved.emit({ address, isWritten: state === "completed" });
    });
  }

  async #answer({ requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const page = resourceType === "Document" ? this.pages.get(frameId) : undefined;
    const { answer } = this.#options;
    const answered = page ? page.answerDocument(request.url, answer) : answer(request.url);
    const response = await answered.catch(() => null);
    // The page may have closed meanwhile.
    await this.#respond(requestId, response).catch(() => {});
  }

  #respond(requestId: string, response: PageResponse | "pass" | null): Promise<void> {
    if (response === null) return this.#pipe.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    if (response === "pass") return this.#pipe.send("Fetch.continueRequest", { requestId });
    return this.#pipe.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: response.status,
      responseHeaders: Object.entries(response.headers).map(([name, value]) => ({ name, value })),
      body: Buffer.from(response.body).toString("base64"),
    });
  }
}
