// The page that shows the interface. It may load while the service starts; its requests wait until the main window
// opens.
import type { Answer } from "../../runtime/dispatcher.ts";
import { interfaceOrigin } from "./browser.ts";
import { type BrowserPage, replacedLoad } from "./browser-page.ts";
import { PageBridge } from "./page-bridge.ts";
import type { PageSignal } from "./page-script.ts";
import type { StartupCover } from "./startup-cover.ts";

/** Receives the page's requests and signals. */
export interface Listener {
  answer(channel: string, payload: unknown): Promise<Answer>;
  receive(signal: PageSignal, value: unknown): void;
}

export class InterfacePage {
  readonly page: BrowserPage;
  readonly bridge: PageBridge;
  readonly painted: Promise<void>;
  readonly #address: string;
  readonly #cover: StartupCover | null;
  readonly #listener = Promise.withResolvers<Listener>();
  #loaded: Promise<string | null> | null = null;

  constructor(page: BrowserPage, address: string, cover: StartupCover | null) {
    this.page = page;
    this.#address = address;
    this.#cover = cover;
    this.bridge = new PageBridge(page, new URL(address).origin, async (channel, payload) =>
      (await this.#listener.promise).answer(channel, payload),
    );
    this.bridge.signals.subscribe(({ signal, value }) => {
      if (signal === "transition loaded") cover?.markLoaded();
      else void this.#listener.promise.then(({ receive }) => receive(signal, value));
    });
    this.painted = new Promise((resolve) => {
      page.on("Page.lifecycleEvent", ({ name, frameId }) => {
        if (this.#loaded && name === "firstPaint" && frameId === page.id) resolve();
      });
    });
  }

  speakWith(listener: Listener): void {
    this.#listener.resolve(listener);
  }

  /** Starts loading the interface if necessary. Returns the reason for a failure, or null. */
  load(): Promise<string | null> {
    this.#loaded ??= this.#load();
    return this.#loaded;
  }

  async #load(): Promise<string | null> {
    this.bridge.install(
      this.#cover?.isOpen()
        ? this.#cover.overInterface({ keepsScript: !this.#address.startsWith(interfaceOrigin) })
        : null,
    );
    const failure = await this.page.load(this.#address);
    // The document that loads now waits for the page's preparation, and the page takes no more until that one is there.
    if (failure === replacedLoad) return failure;
    this.#cover?.markLoaded();
    // After a reload, the interface appears without the transition page.
    this.bridge.cover(null);
    return failure;
  }
}
