// The transition page of an ordinary start. It lies over the interface, which loads behind it.
import { setTimeout as wait } from "node:timers/promises";
import type { TransitionWindow } from "../desktop.ts";
import { Notice } from "../notice.ts";
import type { BrowserPage } from "./browser-page.ts";
import type { Cover } from "./page-script.ts";

export const scriptAddress = "/transition.js";
const longestWaitMs = 3000;
const coverId = "orvela-pos-transition";
const inlineScript = /<script>(.*?)<\/script>/s;

export class StartupCover implements TransitionWindow {
  readonly #closed = new Notice<void>();
  readonly onClosed = this.#closed.subscribe;
  readonly #seen = Promise.withResolvers<void>();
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

  /**
   * Waits until the page is seen: the work that follows would keep the window empty. A window that does not come holds
   * nothing up.
   */
  async call(functionName: string, argument: unknown): Promise<void> {
    await Promise.race([this.#seen.promise, wait(longestWaitMs, undefined, { ref: false })]);
    const page = await this.#page;
    const call = `[${JSON.stringify(functionName)}]?.(${JSON.stringify(argument)})`;
    await page.run(`document.getElementById("${coverId}")?.contentWindow?.${call}`);
  }
  markSeen(): void {
    this.#seen.resolve();
  }

  /** The built interface allows no script that stands in a page itself: this one comes from an address like its own. */
  overInterface({ keepsScript }: { keepsScript: boolean }): Cover {
    const html = keepsScript
      ? this.#html
      : this.#html.replace(inlineScript, `<script src="${scriptAddress}"></script>`);
    return { id: coverId, html };
  }
  script(): string {
    return inlineScript.exec(this.#html)?.[1] ?? "";
  }

  async close(): Promise<void> {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    this.#seen.resolve();
    const page = await this.#page.catch(() => null);
    if (page?.isOpen()) await page.run(`document.getElementById("${coverId}")?.remove()`).catch(() => {});
    this.#closed.tell();
  }
}
