// The packages that the till has put into its backup folder itself. Only these make way for newer ones: what a person has
// brought, or moved away and back, may be the only copy. The list is in no backup, so a restore leaves it as it is.
import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import { z } from "zod";
import { readJson } from "../../shared/untrusted.ts";
import { getDatabaseClient } from "../database/client.ts";
import { durableWriteJson } from "../runtime/files.ts";
import { getBackupDirectory, getDataDirectory } from "../runtime/profile.ts";

export const keptPackages = 30;

const listPath = () => path.join(getDataDirectory(), "placed-packages.json");
const listSchema = z.array(z.string()).catch([]);

const readNames = () =>
  existsSync(listPath()) ? listSchema.parse(readJson(readFileSync(listPath(), "utf8"))) : namesOfEarlierVersion();

/** It had no list, and kept only so many: what is older has been brought back. */
const namesOfEarlierVersion = () =>
  getDatabaseClient()
    .many("BackupRecord", { status: "CREATED" }, { orderBy: { createdAt: "desc" }, take: keptPackages })
    .map(({ fileName }) => fileName);

/**
 * Call it once a package has its final name, and after old ones were removed. What is not there by then is no longer the
 * till's if somebody brings it back.
 */
export function notePlaced(...packagePaths: string[]): void {
  const stillThere = readNames().filter((name) => existsSync(path.join(getBackupDirectory(), name)));
  durableWriteJson(listPath(), [...stillThere, ...packagePaths.map((placed) => path.basename(placed))]);
}

export function onlyPlaced<Package extends { path: string }>(packages: readonly Package[]): Package[] {
  const names = readNames();
  return packages.filter((found) => names.includes(path.basename(found.path)));
}
