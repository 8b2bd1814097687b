// Lays out and prints documents in a second, headless browser, because one with windows cannot print silently.
import { mkdirSync } from "node:fs";
import type { LayOut, PrintOrder, PrintOutcome, PrintPage, Size } from "../desktop.ts";
import { Emitter, type Stop } from "../emitter.ts";
import type { BrowserPrintDialog, DialogOrder, PrintedDocument, Printers } from "../system.ts";
import { Browser, type BrowserOptions } from "./browser.ts";
import type { BrowserPage } from "./browser-page.ts";

// Starting the browser takes over a second, which no customer should wait for while the shop is selling.
const idleMs = 15 * 60_000;
// A browser that takes longer hangs, and would cost each later job its whole time. The next job gets a new one.
const openingLimitMs = 30_000;
const closingLimitMs = 5000;
const micronsPerInch = 25_400;
const a4: Size = { width: 210_000, height: 297_000 };

/** Keeps the headless browser running between consecutive receipts. */
export class PrintBrowser {
  readonly #options: BrowserOptions;
  /** Starts and ends take turns, since both use the one profile folder. */
  #browser: Promise<Browser | null> = Promise.resolve(null);
  /** The browser that was started last, also before it has opened its first page. */
  #latest: Browser | null = null;
  #idle: NodeJS.Timeout | undefined;
  #lentPages = 0;
  /** The page of the last job. Using it again saves the start of a page process for each receipt. */
  #spare: BrowserPage | null = null;

  constructor(options: BrowserOptions) {
    this.#options = { ...options, flags: [...options.flags, "--headless=new"] };
  }

  async lendPage(): Promise<BrowserPage> {
    clearTimeout(this.#idle);
    this.#lentPages += 1;
    const spare = this.#spare;
    this.#spare = null;
    try {
      return spare?.isOpen() ? spare : await this.#killIfSlower(openingLimitMs, this.#newPage());
    } catch (error) {
      this.#countReturn();
      throw error;
    }
  }

  /** Only a page whose job ended well is kept: any other may still be at work. */
  async takeBack(page: BrowserPage, hasPrinted: boolean): Promise<void> {
    this.#countReturn();
    if (hasPrinted && !this.#spare) this.#spare = page;
    else await this.#killIfSlower(closingLimitMs, page.close());
  }

  async #killIfSlower<T>(limitMs: number, work: Promise<T>): Promise<T> {
    const timer = setTimeout(() => this.#latest?.kill(), limitMs);
    return work.finally(() => clearTimeout(timer));
  }

  async #newPage(): Promise<BrowserPage> {
    const running = this.#browser.then((browser) => (browser?.isOpen() ? browser : this.#start()));
    this.#browser = running.catch(() => null);
    const page = await (await running).openHeadlessPage();
    // Deferred, so that a job hears of the crash before it hears that its page has closed.
    page.on("Inspector.targetCrashed", () => setImmediate(() => void page.close()));
    return page;
  }

  async #start(): Promise<Browser> {
    mkdirSync(this.#options.folder, { recursive: true });
    const browser = new Browser(this.#options, "", null);
    this.#latest = browser;
    // The first page stays open, because the browser would exit without any page.
    await browser.firstPage();
    return browser;
  }

  #countReturn(): void {
    this.#lentPages -= 1;
    if (this.#lentPages > 0) return;
    this.#idle = setTimeout(() => void this.close(), idleMs);
    this.#idle.unref();
  }

  async close(): Promise<void> {
    clearTimeout(this.#idle);
    this.#spare = null;
    this.#browser = this.#browser.then((browser) => browser?.close()).then(() => null);
    await this.#browser;
  }
}

export interface PrintPageParts {
  browser: PrintBrowser;
  page: BrowserPage;
  printers: Printers;
  /** Shows the document with the browser's print dialog, which closes when the job is given up. */
  printWithDialog(dialog: BrowserPrintDialog, html: string, givenUp: AbortSignal): Promise<PrintOutcome>;
}

/** One job's use of a page. */
export class BrowserPrintPage implements PrintPage {
  readonly #pageGone = new Emitter<void>();
  readonly #closed = new Emitter<void>();
  readonly onPageGone = this.#pageGone.subscribe;
  readonly onClosed = this.#closed.subscribe;
  readonly #parts: PrintPageParts;
  readonly #subscriptions: Stop[];
  readonly #ended = new AbortController();
  #hasPrinted = false;

  constructor(parts: PrintPageParts) {
    this.#parts = parts;
    this.#subscriptions = [
      parts.page.closed.subscribe(() => void this.close()),
      parts.page.on("Inspector.targetCrashed", () => this.#pageGone.emit()),
    ];
  }

  isOpen(): boolean {
    return !this.#ended.signal.aborted;
  }
  async close(): Promise<void> {
    if (!this.isOpen()) return;
    this.#ended.abort();
    for (const stop of this.#subscriptions) stop();
    this.#closed.emit();
    await this.#parts.browser.takeBack(this.#parts.page, this.#hasPrinted);
  }
  load(html: string): Promise<void> {
    return this.#parts.page.setContent(html);
  }
  run(script: string): Promise<unknown> {
    return this.#parts.page.run(script);
  }

  async print({ printer, silent, paperMicrons }: PrintOrder, layOutAgain?: LayOut): Promise<PrintOutcome> {
    if (!silent || !printer) return this.#printWithDialog({ printer, paperMicrons, layOutAgain });
    const { printers } = this.#parts;
    const document = await this.#toDocument(paperMicrons ?? (await printers.defaultPaper(printer)) ?? a4);
    const outcome = await printers.print(printer, { ...document, ...(paperMicrons && { paperMicrons }) });
    this.#hasPrinted = outcome.sent;
    return outcome;
  }

  async #printWithDialog(order: Omit<DialogOrder, "documentFor" | "givenUp">): Promise<PrintOutcome> {
    const { dialog } = this.#parts.printers;
    const givenUp = this.#ended.signal;
    if (dialog.shownBy === "system") {
      return dialog.print({ ...order, documentFor: (size) => this.#toDocument(size), givenUp });
    }
    // As it stands now, with what the layout step has added.
    const html = await this.run("'<!doctype html>' + document.documentElement.outerHTML");
    return this.#parts.printWithDialog(dialog, String(html), givenUp);
  }

  async #toDocument({ width, height }: Size): Promise<PrintedDocument> {
    const { page } = this.#parts;
    const { data } = await page.send("Page.printToPDF", {
      paperWidth: width / micronsPerInch,
      paperHeight: height / micronsPerInch,
      marginTop: 0,
      marginBottom: 0,
      marginLeft: 0,
      marginRight: 0,
      printBackground: true,
      generateTaggedPDF: false,
    });
    const title = String(await page.run("document.title")) || "Orvela POS";
    return { title, pdf: Buffer.from(data, "base64") };
  }
}
