// Plain JavaScript, because the install script also calls it, on the machine's own Node.
import { existsSync } from "node:fs";
import path from "node:path";

const browsers = ["Microsoft/Edge/Application/msedge.exe", "Google/Chrome/Application/chrome.exe"];
const programFolders = ["ProgramFiles(x86)", "ProgramFiles", "LOCALAPPDATA"];

/** Edge or else Chrome, installed for all users or for this one. */
export function findBrowser() {
  const folders = programFolders.flatMap((name) => process.env[name] || []);
  return browsers.flatMap((file) => folders.map((folder) => path.join(folder, file))).find(existsSync) ?? null;
}
