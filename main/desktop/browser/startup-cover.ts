// The transition page of an ordinary start: first alone in the window, then over the interface that loads behind it.
import { createHash } from "node:crypto";
import type { TransitionWindow } from "../desktop.ts";
import { Notice } from "../notice.ts";
import type { BrowserPage } from "./browser-page.ts";
import type { Cover } from "./page-script.ts";

const coverId = "orvela-pos-transition";

export class StartupCover implements TransitionWindow {
  readonly #closed = new Notice<void>();
  readonly onClosed = this.#closed.subscribe;
  /** What the page was last told, for the copy of it that lies over the interface. */
  readonly #told = new Map<string, unknown>();
  readonly #html: string;
  readonly #page: Promise<BrowserPage>;
  #coverHtml = "";
  #isOpen = true;

  constructor(html: string, page: Promise<BrowserPage>) {
    this.#html = html;
    this.#page = page;
    page.then(
      ({ closed }) => closed.subscribe(() => void this.close()),
      () => void this.close(),
    );
  }

  isOpen(): boolean {
    return this.#isOpen;
  }
  /** The window shows it already and shows nothing else. */
  keepInFront(): void {}

  /** Does not wait for the page: the start goes on while the window opens. */
  async call(functionName: string, argument: unknown): Promise<void> {
    this.#told.set(functionName, argument);
    void this.#callPage(functionName, argument).catch(() => {});
  }

  async #callPage(functionName: string, argument: unknown): Promise<void> {
    const page = await this.#page;
    const within = this.#coverHtml ? `document.getElementById("${coverId}").contentWindow` : "globalThis";
    await page.run(`${within}[${JSON.stringify(functionName)}](${JSON.stringify(argument)})`);
  }

  /** From now on it lies over the documents that the window loads. */
  moveOverInterface(): Cover {
    const calls = [...this.#told].map(([name, argument]) => `${name}(${JSON.stringify(argument)})`);
    this.#coverHtml = `${this.#html}<script>${calls.join(";")}</script>`;
    return { id: coverId, html: this.#coverHtml };
  }

  /** Names its own scripts to a page that allows no others. */
  scriptSources(): string[] {
    return [...this.#coverHtml.matchAll(/<script>(.*?)<\/script>/gs)].map(
      ([, script = ""]) => `'sha256-${createHash("sha256").update(script).digest("base64")}'`,
    );
  }

  async close(): Promise<void> {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    const page = await this.#page.catch(() => null);
    if (page?.isOpen()) await page.run(`document.getElementById("${coverId}")?.remove()`).catch(() => {});
    this.#closed.tell();
  }
}
