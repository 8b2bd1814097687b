import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import path from "node:path";
import type { System } from "../system.ts";
// The `chromium` on the path is a script that adds flags and extensions of its own.
import browsers from "./browsers.json" with { type: "json" };
import { keyringSecrets } from "./keyring-secrets.ts";
import { printers } from "./printers.ts";

export const linux: System = {
  findBrowser: () => browsers.find((file) => existsSync(file)) ?? null,
  // The browser refuses to run as root with its sandbox, and warns in the window without the second flag.
  browserFlags: process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [],
  instanceAddress: (name) => `\0${name}`,
  openAddress(address) {
    const opener = spawn("xdg-open", [address], { detached: true, stdio: "ignore" });
    opener.on("error", () => {});
    opener.unref();
  },
  documentsFolder() {
    const home = homedir();
    const folder = configuredDocumentsFolder(home) ?? path.join(home, "Documents");
    return existsSync(folder) ? folder : home;
  },
  drives: () => [],
  secrets: keyringSecrets,
  printers,
};

function configuredDocumentsFolder(home: string): string | undefined {
  const settings = path.join(process.env.XDG_CONFIG_HOME || path.join(home, ".config"), "user-dirs.dirs");
  if (!existsSync(settings)) return undefined;
  const named = /^XDG_DOCUMENTS_DIR="(.+)"$/m.exec(readFileSync(settings, "utf8"))?.[1];
  return named?.replace("$HOME", home);
}
