import path from "node:path";
import { BrowserDesktop } from "../../main/desktop/browser/browser-desktop.ts";
import { setDesktop } from "../../main/desktop/desktop.ts";
import { currentSystem, type Printers } from "../../main/desktop/system.ts";
import { getRuntimeRoot } from "../../main/runtime/profile.ts";
import { startSpooler } from "./spooler.ts";

/** Lets the open shop print for real: with the browser, on a private spooler. Silent jobs need no display. */
export async function startRealPrinting() {
  const spooler = await startSpooler();
  const desktop = printWith(currentSystem().printers);
  return {
    spooler,
    desktop,
    async stop(): Promise<void> {
      setDesktop(null);
      await Promise.all([desktop.stop(), spooler.stop()]);
    },
  };
}

/** Lets the open shop make its documents with the browser, and hand them to these printers. */
export function printWith(printers: Printers): BrowserDesktop {
  const folder = path.join(getRuntimeRoot(), "window");
  const system = currentSystem();
  // Its print dialog then prints at once, as if the user had left everything as proposed.
  const browserFlags = [...system.browserFlags, "--kiosk-printing"];
  const desktop = new BrowserDesktop({
    system: { ...system, printers, browserFlags },
    folder,
    interface: { folder },
    opensDebuggingPort: false,
  });
  setDesktop(desktop);
  return desktop;
}
