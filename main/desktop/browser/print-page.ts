// Lays out and prints documents in a second, headless browser, because one with windows cannot print silently.
import { mkdirSync } from "node:fs";
import type { PrintOrder, PrintOutcome, PrintPage, Size } from "../desktop.ts";
import { Emitter } from "../emitter.ts";
import type { Printers } from "../system.ts";
import { Browser, type BrowserOptions } from "./browser.ts";
import type { BrowserPage } from "./browser-page.ts";

const idleMs = 60_000;
const micronsPerInch = 25_400;
const a4: Size = { width: 210_000, height: 297_000 };

/** Keeps the headless browser running between consecutive receipts. */
export class PrintBrowser {
  readonly #options: BrowserOptions;
  /** Starts and ends take turns, since both use the one profile folder. */
  #browser: Promise<Browser | null> = Promise.resolve(null);
  #idle: NodeJS.Timeout | undefined;
  #openPages = 0;

  constructor(options: BrowserOptions) {
    this.#options = { ...options, flags: [...options.flags, "--headless=new"] };
  }

  async openPage(): Promise<BrowserPage> {
    clearTimeout(this.#idle);
    this.#openPages += 1;
    const running = this.#browser.then((browser) => (browser?.isOpen() ? browser : this.#start()));
    this.#browser = running.catch(() => null);
    try {
      const page = await (await running).openHeadlessPage();
      page.closed.subscribe(() => this.#pageClosed());
      return page;
    } catch (error) {
      this.#pageClosed();
      throw error;
    }
  }

  async #start(): Promise<Browser> {
    mkdirSync(this.#options.folder, { recursive: true });
    const browser = new Browser(this.#options, "", null);
    // The first page stays open, because the browser would exit without any page.
    await browser.firstPage();
    return browser;
  }

  #pageClosed(): void {
    this.#openPages -= 1;
    if (this.#openPages > 0) return;
    this.#idle = setTimeout(() => void this.close(), idleMs);
    this.#idle.unref();
  }

  async close(): Promise<void> {
    clearTimeout(this.#idle);
    this.#browser = this.#browser.then((browser) => browser?.close()).then(() => null);
    await this.#browser;
  }
}

export interface PrintPageParts {
  page: BrowserPage;
  printers: Printers;
  /** Shows the document with the system's print dialog, which closes when the job is given up. */
  printWithDialog(html: string, givenUp: AbortSignal): Promise<PrintOutcome>;
}

export class BrowserPrintPage implements PrintPage {
  readonly #pageGone = new Emitter<void>();
  readonly onPageGone = this.#pageGone.subscribe;
  readonly onClosed: PrintPage["onClosed"];
  readonly #parts: PrintPageParts;
  readonly #closed = new AbortController();

  constructor(parts: PrintPageParts) {
    this.#parts = parts;
    this.onClosed = parts.page.closed.subscribe;
    this.onClosed(() => this.#closed.abort());
    parts.page.on("Inspector.targetCrashed", () => this.#pageGone.emit());
  }

  isOpen(): boolean {
    return this.#parts.page.isOpen();
  }
  close(): Promise<void> {
    return this.#parts.page.close();
  }
  load(html: string): Promise<void> {
    return this.#parts.page.setContent(html);
  }
  run(script: string): Promise<unknown> {
    return this.#parts.page.run(script);
  }

  async print({ printer, silent, paperMicrons }: PrintOrder): Promise<PrintOutcome> {
    const { page, printers, printWithDialog } = this.#parts;
    if (!silent || !printer) {
      // As it stands now, with what the layout step has added.
      const html = await page.run("'<!doctype html>' + document.documentElement.outerHTML");
      return printWithDialog(String(html), this.#closed.signal);
    }
    const { width, height } = paperMicrons ?? (await printers.defaultPaper(printer)) ?? a4;
    const { data } = await page.send("Page.printToPDF", {
      paperWidth: width / micronsPerInch,
      paperHeight: height / micronsPerInch,
      marginTop: 0,
      marginBottom: 0,
      marginLeft: 0,
      marginRight: 0,
      printBackground: true,
    });
    const title = String(await page.run("document.title")) || "Orvela POS";
    return printers.print(printer, { title, pdf: Buffer.from(data, "base64"), ...(paperMicrons && { paperMicrons }) });
  }
}
