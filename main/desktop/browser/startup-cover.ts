// The transition page of an ordinary start. It lies over the interface, which loads behind it.
import type { TransitionWindow } from "../desktop.ts";
import { Emitter } from "../emitter.ts";
import type { BrowserPage } from "./browser-page.ts";
import type { Cover } from "./page-script.ts";

export const scriptAddress = "/transition.js";
const coverId = "orvela-pos-transition";
const inlineScript = /<script>(.*?)<\/script>/s;

export class StartupCover implements TransitionWindow {
  readonly #closed = new Emitter<void>();
  readonly onClosed = this.#closed.subscribe;
  readonly #calls = new Map<string, unknown>();
  readonly #html: string;
  readonly #page: Promise<BrowserPage>;
  #isLoaded = false;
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
  /** Nothing to do: the cover is already on top of the window's only page. */
  keepInFront(): void {}

  /** Does not wait for the page. Once it has loaded, it receives the last call of each function. */
  async call(functionName: string, argument: unknown): Promise<void> {
    this.#calls.set(functionName, argument);
    if (this.#isLoaded) await this.#callPage(functionName, argument);
  }
  markLoaded(): void {
    this.#isLoaded = true;
    for (const [functionName, argument] of this.#calls) this.#callPage(functionName, argument).catch(() => {});
  }

  async #callPage(functionName: string, argument: unknown): Promise<void> {
    const call = `[${JSON.stringify(functionName)}]?.(${JSON.stringify(argument)})`;
    await (await this.#page).run(`document.getElementById("${coverId}")?.contentWindow?.${call}`);
  }

  /** The interface's security policy forbids inline scripts, so this script is served from the interface's origin. */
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
    const page = await this.#page.catch(() => null);
    if (page?.isOpen()) await page.run(`document.getElementById("${coverId}")?.remove()`).catch(() => {});
    this.#closed.emit();
  }
}
