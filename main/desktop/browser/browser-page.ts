// One window of the browser and the page in it.
import type { Protocol } from "devtools-protocol";
import { callText } from "../../runtime/page-function.ts";
import type { Bounds, WindowState } from "../desktop.ts";
import { Emitter } from "../emitter.ts";
import { disableBrowserFeatures } from "./page-script.ts";
import type { BrowserPipe } from "./pipe.ts";

export interface WindowPlace {
  bounds: Bounds;
  state: WindowState;
}

export interface PageResponse {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array | string;
}
/** Returns the response for an address. "pass" sends the request to the network; null cancels the navigation. */
export type AnswerPage = (address: string) => Promise<PageResponse | "pass" | null>;

const states = { normal: "normal", minimized: "minimised", maximized: "maximised", fullscreen: "full screen" } as const;

const recoveryRestMs = 300;

/** Where a window finds the document that the service shows in it. */
const documentOrigin = "https://document.orvela-pos.local";

/** The reason of a load that another one has replaced. */
export const replacedLoad = "replaced";

export class BrowserPage {
  readonly closed = new Emitter<void>();
  readonly id: string;
  readonly #pipe: BrowserPipe;
  readonly #session: string;
  #window: Promise<number> = Promise.resolve(0);
  #prepared: Promise<unknown> = Promise.resolve();
  /** The loader id of the document that loaded last. */
  #loaded = "";
  /** True while the window shows the empty page that it opened with. */
  #isEmpty = true;
  readonly #loads = new Emitter<void>();
  #isOpen = true;
  /** True while the service itself closes the page or loads another document. */
  #isLeaving = false;
  #lastLoad = 0;
  /** What may load next. Any other document, such as a reload by the user, would end the running work. */
  #expected: "nothing" | "document" = "nothing";
  /** True until another document has come. */
  #isCrashed = false;
  #recovery: NodeJS.Timeout | undefined;
  /** What `loadDocument` shows. It is not part of the address, because the browser keeps a history of addresses. */
  #document = "";

  constructor(pipe: BrowserPipe, session: string, id: string) {
    this.#pipe = pipe;
    this.#session = session;
    this.id = id;
  }

  prepare(): void {
    this.on("Page.javascriptDialogOpening", ({ type }) => {
      // A page with unsaved changes holds up its user, and then asks in its own words. It never holds up the service.
      if (type === "beforeunload") this.sendAndForget("Page.handleJavaScriptDialog", { accept: this.#isLeaving });
    });
    this.on("Page.lifecycleEvent", ({ name, frameId, loaderId }) => {
      if (name !== "load" || frameId !== this.id) return;
      this.#loaded = loaderId;
      this.#loads.emit();
    });
    this.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== this.id) return;
      this.#isEmpty = frame.url.startsWith("data:");
      this.#isCrashed = false;
      clearTimeout(this.#recovery);
    });
    this.on("Page.frameRequestedNavigation", ({ frameId, reason }) => {
      if (frameId === this.id && reason === "reload") this.#expected = "document";
    });
    // The browser then offers its user to load the page again.
    this.on("Inspector.targetCrashed", () => {
      this.#isCrashed = true;
    });
    // Without a history, nothing leads back to another page.
    for (const event of ["Page.frameNavigated", "Page.domContentEventFired", "Page.navigatedWithinDocument"] as const)
      this.on(event, () => this.sendAndForget("Page.resetNavigationHistory"));
    this.holdDocuments(this.send("Page.enable"));
    this.holdDocuments(this.send("Page.setLifecycleEventsEnabled", { enabled: true }));
    this.holdDocuments(this.send("Runtime.enable"));
    const source = callText(disableBrowserFeatures);
    this.holdDocuments(this.send("Page.addScriptToEvaluateOnNewDocument", { source, runImmediately: true }));
    // Without this, the browser parses the interface's script a second time to locate each error that React creates.
    this.holdDocuments(this.send("Runtime.setMaxCallStackSizeToCapture", { size: 0 }));
    this.#window = this.#pipe
      .send("Browser.getWindowForTarget", { targetId: this.id })
      .then(({ windowId }) => windowId);
    this.#window.catch(() => {});
  }

  /** Delays the loading of documents until the preparation is done, since earlier ones would miss its effect. */
  holdDocuments(preparation: Promise<unknown>): void {
    this.#prepared = Promise.allSettled([this.#prepared, preparation]);
  }

  /** Answers the browser's request for the window's next document. */
  async answerDocument(address: string, answer: AnswerPage): ReturnType<AnswerPage> {
    await this.#prepared;
    if (this.#expected === "nothing") {
      this.recover();
      return null;
    }
    const isOwn = new URL(address).origin === documentOrigin;
    const response = isOwn ? htmlPage(this.#document) : await answer(address);
    if (response) this.#expected = "nothing";
    return response;
  }

  readonly send: BrowserPipe["send"] = (method, params) => this.#pipe.send(method, params, this.#session);
  /** Sends a command without waiting. It can only fail if the page has closed, so failures are ignored. */
  readonly sendAndForget: BrowserPipe["sendAndForget"] = (method, params) =>
    this.#pipe.sendAndForget(method, params, this.#session);
  readonly on: BrowserPipe["on"] = (event, listener) => this.#pipe.on(event, listener, this.#session);

  isOpen(): boolean {
    return this.#isOpen;
  }
  markClosed(): void {
    this.#isOpen = false;
    this.closed.emit();
  }

  /**
   * Returns the reason why the address could not be loaded, or null on success. A later load takes the place of this one,
   * as the message of a failed start does while the interface is still loading.
   */
  async load(address: string): Promise<string | null> {
    const load = ++this.#lastLoad;
    const isWanted = () => this.#isOpen && this.#lastLoad === load;
    // A new window takes no more commands once it has begun to load a document of another origin.
    await this.#prepared;
    const { errorText, loaderId } = await this.#navigate(address, isWanted);
    if (errorText) return errorText;
    // A late load event may still belong to the previous document.
    while (isWanted() && this.#loaded !== loaderId) {
      await this.#nextLoad();
      // The user has gone back before the history was cleared.
      if (isWanted() && this.#isEmpty) return this.load(address);
    }
    return this.#lastLoad === load ? null : replacedLoad;
  }

  /** While a window opens, its user can still reload it, which would end the navigation. So it is tried again. */
  async #navigate(url: string, isWanted: () => boolean): Promise<Partial<Protocol.Page.NavigateResponse>> {
    for (let attempts = 20; isWanted(); attempts--) {
      this.#expected = "document";
      this.#isLeaving = true;
      const outcome = await this.send("Page.navigate", { url }).finally(() => {
        this.#isLeaving = false;
      });
      if (outcome.errorText !== "net::ERR_ABORTED" || attempts === 1) return outcome;
    }
    return { errorText: replacedLoad };
  }

  /**
   * Loads a crashed page again, once its user has asked for it in any way. It waits until they have stopped: each press of F5
   * ends the load before, and a second document on its way would make the page crash again.
   */
  recover(): void {
    if (!this.#isCrashed) return;
    clearTimeout(this.#recovery);
    this.#recovery = setTimeout(() => {
      this.#expected = "document";
      this.sendAndForget("Page.reload");
    }, recoveryRestMs);
  }

  #nextLoad(): Promise<void> {
    return new Promise((resolve) => {
      const done = () => {
        for (const stop of stops) stop();
        resolve();
      };
      const stops = [this.#loads.subscribe(done), this.closed.subscribe(done)];
    });
  }

  async loadDocument(html: string): Promise<void> {
    this.#document = html;
    const failure = await this.load(`${documentOrigin}/`);
    if (failure) throw new Error(failure);
  }

  /** Puts a document of any size into an empty page, and waits until it has loaded. */
  async setContent(html: string): Promise<void> {
    await this.#prepared;
    await this.send("Page.setDocumentContent", { frameId: this.id, html });
    await this.run("document.readyState === 'complete' || new Promise((done) => { onload = () => done(true); })");
  }

  /** Runs a script and returns its awaited value. */
  async run(script: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.send("Runtime.evaluate", {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Runs a script with a user gesture, isolated from the page's own scripts. */
  async runAsUser(script: string): Promise<void> {
    const { executionContextId } = await this.send("Page.createIsolatedWorld", { frameId: this.id });
    await this.send("Runtime.evaluate", { contextId: executionContextId, userGesture: true, expression: script });
  }

  async place(): Promise<WindowPlace> {
    const { bounds } = await this.#pipe.send("Browser.getWindowBounds", { windowId: await this.#window });
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState = "normal" } = bounds;
    return { bounds: { x, y, width, height }, state: states[windowState] };
  }

  setBounds({ x, y, width, height }: Bounds): Promise<void> {
    return this.#setWindow({ left: x, top: y, width, height });
  }
  minimise(): Promise<void> {
    return this.#setWindow({ windowState: "minimized" });
  }
  maximise(): Promise<void> {
    return this.#setWindow({ windowState: "maximized" });
  }
  restore(): Promise<void> {
    return this.#setWindow({ windowState: "normal" });
  }
  async #setWindow(bounds: Protocol.Browser.Bounds): Promise<void> {
    await this.#pipe.send("Browser.setWindowBounds", { windowId: await this.#window, bounds });
  }

  focus(): Promise<void> {
    return this.#pipe.send("Target.activateTarget", { targetId: this.id });
  }

  async close(): Promise<void> {
    if (!this.#isOpen) return;
    this.#isLeaving = true;
    const closed = new Promise<void>((resolve) => this.closed.subscribe(() => resolve()));
    await this.#pipe.send("Target.closeTarget", { targetId: this.id }).catch(() => {});
    await closed;
  }
}

const htmlPage = (body: string): PageResponse => ({
  status: 200,
  headers: { "content-type": "text/html; charset=utf-8" },
  body,
});
