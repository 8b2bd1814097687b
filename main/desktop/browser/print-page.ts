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
  #browser: Browser | null = null;
  #idle: NodeJS.Timeout | undefined;
  #openPages = 0;

  constructor(options: BrowserOptions) {
    this.#options = { ...options, flags: [...options.flags, "--headless=new"] };
  }

  async openPage(): Promise<BrowserPage> {
    clearTimeout(this.#idle);
    this.#openPages += 1;
    const page = await this.#newPage().catch((error) => {
      this.#pageClosed();
      throw error;
    });
    page.closed.subscribe(() => this.#pageClosed());
    return page;
  }

  async #newPage(): Promise<BrowserPage> {
    if (!this.#browser?.isOpen()) {
      mkdirSync(this.#options.folder, { recursive: true });
      this.#browser = new Browser(this.#options, "", null);
      // The first page stays open, because the browser would exit without any page.
      await this.#browser.firstPage();
    }
    return this.#browser.openHeadlessPage();
  }

  #pageClosed(): void {
    this.#openPages -= 1;
    if (this.#openPages > 0) return;
    this.#idle = setTimeout(() => void this.close(), idleMs);
    this.#idle.unref();
  }

  async close(): Promise<void> {
    clearTimeout(this.#idle);
    await this.#browser?.close();
    this.#browser = null;
  }
}

export interface PrintPageParts {
  page: BrowserPage;
  printers: Printers;
  /** Shows the document with the system's print dialog and reports whether it was printed. */
  printWithDialog(html: string): Promise<PrintOutcome>;
}

export class BrowserPrintPage implements PrintPage {
  readonly #pageGone = new Emitter<void>();
  readonly onPageGone = this.#pageGone.subscribe;
  readonly onClosed: PrintPage["onClosed"];
  readonly #parts: PrintPageParts;
  #html = "";

  constructor(parts: PrintPageParts) {
    this.#parts = parts;
    this.onClosed = parts.page.closed.subscribe;
    parts.page.on("Inspector.targetCrashed", () => this.#pageGone.emit());
  }

  isOpen(): boolean {
    return this.#parts.page.isOpen();
  }
  close(): Promise<void> {
    return this.#parts.page.close();
  }
  async load(html: string): Promise<void> {
    this.#html = html;
    await this.#parts.page.loadDocument(html);
  }
  run(script: string): Promise<unknown> {
    return this.#parts.page.run(script);
  }

  async print({ printer, silent, paperMicrons }: PrintOrder): Promise<PrintOutcome> {
    if (!silent || !printer) return this.#parts.printWithDialog(this.#html);
    const { page, printers } = this.#parts;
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
