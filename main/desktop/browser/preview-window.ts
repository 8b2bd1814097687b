/*
 * Shows a document in a page it is given and hands that page back as an open window, with
 * `WindowWatch` polling its size.
 */
import type { OpenWindow, PreviewWindowOptions } from "../desktop.ts";
import type { BrowserPage } from "./browser-page.ts";
import { WindowWatch } from "./window-watch.ts";

export async function openPreview(page: BrowserPage, { html, minimumSize }: PreviewWindowOptions): Promise<OpenWindow> {
  try {
    await page.loadDocument(html);
  } catch (error) {
    // A caller whose document fails to load gets no window to close, so the page ends here.
    await page.close();
    throw error;
  }
  const watch = new WindowWatch(page);
  await watch.start();
  watch.minimumSize = minimumSize;
  // Resolves when Escape is pressed. The window may also be closed before that.
  void page
    .run(`new Promise((done) => addEventListener("keydown", ({ key }) => key === "Escape" && done()))`)
    .then(() => page.close())
    .catch(() => {});
  return { isOpen: () => page.isOpen(), close: () => page.close(), onClosed: page.closed.subscribe };
}
