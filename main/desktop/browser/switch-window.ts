// The separate window that is shown during a profile switch.
import type { Bounds, Size, TransitionWindow, TransitionWindowOptions } from "../desktop.ts";
import type { BrowserPage } from "./browser-page.ts";
import { WindowWatch } from "./window-watch.ts";

export async function openSwitchWindow(
  page: BrowserPage,
  { size }: TransitionWindowOptions,
): Promise<TransitionWindow> {
  const watch = new WindowWatch(page);
  await watch.start();
  watch.minimumSize = size;
  watch.setBounds(centred(size, watch.workArea()));
  await page.focus();
  return {
    isOpen: () => page.isOpen(),
    close: () => page.close(),
    onClosed: page.closed.subscribe,
    // A browser window cannot be kept on top, so it is only restored when minimised.
    keepInFront: () => void (watch.state === "minimised" && page.restore().catch(() => {})),
    call: async (functionName, argument) => {
      await page.run(`globalThis[${JSON.stringify(functionName)}](${JSON.stringify(argument)})`);
    },
  };
}

export const centred = ({ width, height }: Size, area: Bounds): Bounds => ({
  x: Math.floor(area.x + (area.width - width) / 2),
  y: Math.floor(area.y + (area.height - height) / 2),
  width,
  height,
});
