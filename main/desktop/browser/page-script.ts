// Code that runs in the page before its first script. These functions are sent as source text, so they cannot refer to
// anything outside themselves.
import { type SavedFile, savedFileEvent } from "../../../shared/runtime/saved-file.ts";

interface Link {
  href: string;
  target: string;
  hasAttribute(name: string): boolean;
}
interface PageEvent {
  key?: string;
  keyCode: number;
  button: number;
  altKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
  defaultPrevented: boolean;
  target: { closest?(selector: string): Link | null } | null;
  preventDefault(): void;
}
interface PageWindow extends Record<string, unknown> {
  top: unknown;
  location: { origin: string };
  addEventListener(event: string, listener: (event: PageEvent) => void, capture?: boolean): void;
}
interface PageElement {
  id: string;
  lang: string;
  srcdoc: string;
  style: { cssText: string };
  contentWindow: PageWindow;
  append(element: PageElement): void;
  addEventListener(event: string, listener: () => void): void;
}
declare const document: {
  documentElement: PageElement | null;
  title: string;
  readyState: string;
  createElement(tag: string): PageElement;
  append(element: PageElement): void;
  addEventListener(event: string, listener: () => void): void;
  open(): void;
  write(html: string): void;
  close(): void;
};
declare const location: { protocol: string };
declare const MutationObserver: new (
  callback: () => void,
) => { observe(target: object, options: object): void; disconnect(): void };

export type PageSignal =
  | "transition loaded"
  | "transition closed"
  | "interface ready"
  | "resized"
  | "language shown"
  | "address asked"
  | "close asked"
  | "bridge failed";
export type PageCall = [id: number, channel: string, payload?: unknown] | [signal: PageSignal, value?: unknown];
export type BridgeRow = [group: string, method: string, channel: string, sendsPayload: boolean];

export interface Cover {
  id: string;
  html: string;
}

export function installBridge(
  origin: string,
  sendName: string,
  answerName: string,
  rows: BridgeRow[],
  cover: Cover | null,
): void {
  const page = globalThis as unknown as PageWindow;
  const send = page[sendName] as (text: string) => void;
  delete page[sendName];
  // Frames and the browser's own pages get no bridge.
  if (page.top !== page || page.location.origin !== origin) return;
  const post = (...call: PageCall) => send(JSON.stringify(call));
  try {
    const waiting = new Map<number, { resolve(reply: unknown): void; reject(error: Error): void }>();
    let lastId = 0;
    const ask = (channel: string, payload: unknown) =>
      new Promise((resolve, reject) => {
        waiting.set(++lastId, { resolve, reject });
        // In a JSON array, undefined would become null.
        if (payload === undefined) post(lastId, channel);
        else post(lastId, channel, payload);
      });
    const bridge: Record<string, Record<string, unknown>> = {};
    for (const [group, method, channel, sendsPayload] of rows) {
      bridge[group] ??= {};
      bridge[group][method] = (payload: unknown) => ask(channel, sendsPayload ? payload : undefined);
    }
    bridge.runtime = { ...bridge.runtime, rendererReady: () => post("interface ready") };
    Object.defineProperty(page, "orvelaPOS", {
      value: Object.freeze(Object.fromEntries(Object.entries(bridge).map(([name, g]) => [name, Object.freeze(g)]))),
      enumerable: true,
    });
    // At the first call, the service keeps a reference to this function and deletes the global.
    Object.defineProperty(page, answerName, {
      configurable: true,
      value: (id: number, reply: string | null, refusal: string | null) => {
        const request = waiting.get(id);
        waiting.delete(id);
        if (refusal === null) request?.resolve(JSON.parse(reply ?? "null"));
        else request?.reject(new Error(refusal));
      },
    });
    // A browser lets no script close a window that it has not opened.
    Object.defineProperty(page, "close", { value: () => post("close asked") });
    Object.defineProperty(page, "open", {
      value: (address: unknown) => {
        post("address asked", String(address));
        return null;
      },
    });
    for (const click of ["click", "auxclick"]) page.addEventListener(click, keepLinkInside, true);
    page.addEventListener("resize", () => post("resized"));
    new MutationObserver(() => post("language shown", document.documentElement?.lang)).observe(document, {
      subtree: true,
      attributeFilter: ["lang"],
    });
    if (cover) coverPage(cover);
  } catch (error) {
    post("bridge failed", String(error));
  }

  // Shows the transition page over the interface, which loads behind it.
  function coverPage({ id, html }: Cover) {
    const root = document.documentElement;
    if (!root) {
      const observer = new MutationObserver(() => {
        observer.disconnect();
        coverPage({ id, html });
      });
      return observer.observe(document, { childList: true });
    }
    const frame = document.createElement("iframe");
    frame.id = id;
    frame.srcdoc = html;
    frame.style.cssText = "position:fixed;inset:0;width:100%;height:100%;border:0;z-index:2147483647";
    frame.addEventListener("load", () => {
      frame.contentWindow.close = () => post("transition closed");
      post("transition loaded");
    });
    root.append(frame);
  }

  function keepLinkInside(event: PageEvent) {
    const link = event.target?.closest?.("a[href]");
    if (!link || link.hasAttribute("download")) return;
    const opensWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey || link.target !== "";
    if (!opensWindow && new URL(link.href).origin === page.location.origin) return;
    event.preventDefault();
    post("address asked", link.href);
  }
}

/** Runs in every document of every window. Browser features such as new tabs would only confuse a cashier. */
export function disableBrowserFeatures(): void {
  const page = globalThis as unknown as PageWindow;
  const isBrowserShortcut = ({ key = "", keyCode, ctrlKey, metaKey, altKey, shiftKey }: PageEvent) => {
    const withControl = ctrlKey || metaKey;
    // Together they write characters such as €.
    if (withControl && altKey) return false;
    // The browser goes by the code of the key, whatever alphabet the keyboard writes.
    const letter = keyCode >= 65 && keyCode <= 90 ? String.fromCharCode(keyCode) : null;
    if (letter && withControl) return !(shiftKey ? "VZ" : "ACVXYZ").includes(letter);
    if (altKey) return letter !== null || ["ArrowLeft", "ArrowRight", "Home"].includes(key);
    if (key === "Escape") return shiftKey;
    if (key === "Delete") return shiftKey && withControl;
    return /^F\d|^Browser/.test(key);
  };
  page.addEventListener("keydown", (event) => isBrowserShortcut(event) && event.preventDefault(), true);
  page.addEventListener("contextmenu", (event) => event.preventDefault(), true);
  // Otherwise a dropped file that the page does not handle would replace the document.
  for (const drag of ["dragover", "drop"])
    page.addEventListener(drag, (event) => !event.defaultPrevented && event.preventDefault());
}

/** Returns a script that tells the interface whether a file of its own could be written. */
export const savedFileScript = (file: SavedFile): string =>
  `dispatchEvent(new CustomEvent(${JSON.stringify(savedFileEvent)}, { detail: ${JSON.stringify(file)} }))`;

/** Turns the empty page that a window opens with into its first document, with a title from the start. */
export function writeFirstDocument(html: string, title: string): void {
  if (location.protocol !== "data:") return;
  const write = () => {
    document.open();
    document.write(html);
    document.close();
  };
  // On a busy machine the empty page may have loaded first.
  if (document.readyState !== "loading") {
    write();
    return;
  }
  const root = document.createElement("html");
  document.append(root);
  root.append(document.createElement("title"));
  document.title = title;
  // Until this moment, the browser would replace what is written.
  document.addEventListener("DOMContentLoaded", write);
}
