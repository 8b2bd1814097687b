import { accessSync, constants, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { privateDirectory } from "../runtime/files.ts";
import { getBaseRuntimeRoot, getDevelopmentServerAddress } from "../runtime/profile.ts";
import { BrowserDesktop } from "./browser/browser-desktop.ts";
import { currentSystem } from "./system.ts";

const builtInterface = path.resolve(import.meta.dirname, "..", "..", "build", "interface");

export function createDesktop(environment: NodeJS.ProcessEnv = process.env): BrowserDesktop {
  const developmentServer = getDevelopmentServerAddress(environment);
  return new BrowserDesktop({
    system: currentSystem(),
    folder: environment.ORVELA_POS_WINDOW_FOLDER || windowFolder(),
    interface: developmentServer ? { developmentServer } : { folder: builtInterface },
    // Anybody on the machine could control the till through this port, so it is for tests only.
    opensDebuggingPort: environment.ORVELA_POS_WINDOW_TEST === "1",
  });
}

/** If the shop's folder can't be written, the start fails. A window still has to open and say so. */
function windowFolder(): string {
  const folder = path.join(getBaseRuntimeRoot(), "window");
  try {
    mkdirSync(folder, privateDirectory);
    accessSync(folder, constants.W_OK);
    return folder;
  } catch {
    const temporary = mkdtempSync(path.join(tmpdir(), "orvela-pos-"));
    process.once("exit", () => rmSync(temporary, { recursive: true, force: true }));
    return temporary;
  }
}
