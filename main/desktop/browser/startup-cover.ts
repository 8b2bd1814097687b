// The transition page of an ordinary start. It lies over the interface, which loads behind it.
import { createHash } from "node:crypto";
import type { TransitionWindow } from "../desktop.ts";
import { Notice } from "../notice.ts";
import type { BrowserPage } from "./browser-page.ts";
import type { Cover } from "./page-script.ts";

const coverId = "orvela-pos-transition";

export class StartupCover implements TransitionWindow {
  readonly #closed = new Notice<void>();
  readonly onClosed = this.#closed.subscribe;
  /** The last call of each function, for a page that has not loaded yet. */
  readonly #calls = new Map<string, unknown>();
  readonly #html: string;
  readonly #page: Promise<BrowserPage>;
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
  /** The window shows nothing else. */
  keepInFront(): void {}

  /** Does not wait for the page: the start goes on while the window opens. */
  async call(functionName: string, argument: unknown): Promise<void> {
    this.#calls.set(functionName, argument);
    void this.#callPage(functionName, argument);
  }
  repeatCalls(): void {
    for (const [functionName, argument] of this.#calls) void this.#callPage(functionName, argument);
  }

  async #callPage(functionName: string, argument: unknown): Promise<void> {
    const call = `[${JSON.stringify(functionName)}]?.(${JSON.stringify(argument)})`;
    const script = `document.getElementById("${coverId}")?.contentWindow?.${call}`;
    await this.#page.then((page) => page.run(script)).catch(() => {});
  }

  overInterface(): Cover {
    return { id: coverId, html: this.#html };
  }

  /** Names its own scripts to a page that allows no others. */
  scriptSources(): string[] {
    return [...this.#html.matchAll(/<script>(.*?)<\/script>/gs)].map(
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
