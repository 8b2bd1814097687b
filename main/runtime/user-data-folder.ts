/*
 * Derives the folder from platform, environment and home folder, each of which a caller can pass
 * in.
 */
import { homedir } from "node:os";
import path from "node:path";

/** Returns the per-user application data folder of the operating system. */
export function getUserDataFolder(platform = process.platform, environment = process.env, home = homedir()): string {
  if (platform === "win32") {
    return path.join(environment.APPDATA || path.join(home, "AppData", "Roaming"), "Orvela POS");
  }
  if (platform === "darwin") return path.join(home, "Library", "Application Support", "Orvela POS");
  const dataHome = environment.XDG_DATA_HOME;
  // The XDG specification has relative paths ignored, so these get the default, as an empty value
  // does.
  return path.join(dataHome && path.isAbsolute(dataHome) ? dataHome : path.join(home, ".local", "share"), "orvela-pos");
}
