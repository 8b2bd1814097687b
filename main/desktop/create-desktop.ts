import path from "node:path";
import { getBaseRuntimeRoot, getDevelopmentServerAddress } from "../runtime/profile.ts";
import { BrowserDesktop } from "./browser/browser-desktop.ts";
import { currentSystem } from "./system.ts";

const builtInterface = path.resolve(import.meta.dirname, "..", "..", "build", "interface");

export function createDesktop(environment: NodeJS.ProcessEnv = process.env): BrowserDesktop {
  const developmentServer = getDevelopmentServerAddress(environment);
  return new BrowserDesktop({
    system: currentSystem(),
    folder: environment.ORVELA_POS_WINDOW_FOLDER || path.join(getBaseRuntimeRoot(), "window"),
    interface: developmentServer ? { developmentServer } : { folder: builtInterface },
    // Anybody on the machine could control the till through this port, so it is for tests only.
    opensDebuggingPort: environment.ORVELA_POS_WINDOW_TEST === "1",
  });
}
