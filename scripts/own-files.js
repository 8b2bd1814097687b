// Plain JavaScript, because the install script also calls it, on the machine's own Node.
import { accessSync, constants, existsSync, readdirSync } from "node:fs";
import path from "node:path";

/** Ends the command if this account can't replace what another one has installed or built here. */
export function assertOwnFiles(project) {
  const replaced = ["build", "build/interface", "node_modules"].map((name) => path.join(project, name));
  const files = replaced.filter(existsSync).flatMap((folder) => [folder, ...contentOf(folder)]);
  if (process.platform === "win32" || ![project, ...files].some(isForeign)) return;
  console.error(
    "This account can't update Orvela POS, because some of its files belong to another one, as after a start with sudo. " +
      `To take them over: sudo chown -R $USER "${project}"`,
  );
  process.exit(1);
}

const contentOf = (folder) => readdirSync(folder).map((name) => path.join(folder, name));

function isForeign(file) {
  try {
    accessSync(file, constants.W_OK);
    return false;
  } catch (error) {
    return error.code === "EACCES";
  }
}
