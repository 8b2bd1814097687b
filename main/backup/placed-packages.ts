// The packages that the till has put into its backup folder itself. Only these make way for newer ones: what a person has
// brought, or moved away and back, may be the only copy. The list is in no backup, so a restore leaves it as it is.
import { existsSync, readFileSync, statSync } from "node:fs";
import path from "node:path";
import { z } from "zod";
import { readJson } from "../../shared/untrusted.ts";
import { getDatabaseClient } from "../database/client.ts";
import { durableWriteJson, lstatIfExists, renameWithTransientRetry } from "../runtime/files.ts";
import { getBackupDirectory, getDataDirectory } from "../runtime/profile.ts";

export const keptPackages = 30;

const listPath = () => path.join(getDataDirectory(), "placed-packages.json");
const listSchema = z.union([z.record(z.string(), z.number()), z.array(z.string())]);

/** While the disk of the backups is missing, another folder stands in its place. */
const folderNumber = (): number => statSync(getBackupDirectory()).ino;

/** The names in the order in which they were placed, each with the number of the folder in which it lies. */
function readPlaced(): [string, number][] {
  const { data } = listSchema.safeParse(existsSync(listPath()) && readJson(readFileSync(listPath(), "utf8")));
  const folder = folderNumber();
  if (!data || Array.isArray(data)) return placedByEarlierVersion(data).map((name) => [name, folder]);
  const placed = Object.entries(data);
  if (placed.some(([, itsFolder]) => itsFolder === folder)) return placed;
  // The same folder can get another number, as on a new computer.
  return placed.map(([name, itsFolder]) => [name, isThere(name) ? folder : itsFolder]);
}

const isThere = (name: string) => existsSync(path.join(getBackupDirectory(), name));

/** It listed the names in no order. Before that it had no list, and kept only so many: what is older has been brought back. */
const placedByEarlierVersion = (names: readonly string[] | undefined): string[] =>
  names?.toSorted((one, other) => changedMs(one) - changedMs(other)) ??
  getDatabaseClient()
    .many("BackupRecord", { status: "CREATED" }, { orderBy: { createdAt: "desc" }, take: keptPackages })
    .map(({ fileName }) => fileName)
    .reverse();

const changedMs = (name: string) => lstatIfExists(path.join(getBackupDirectory(), name))?.mtimeMs ?? 0;

/** Call it also after old ones were removed: what has gone from its folder is no longer the till's if somebody brings it back. */
export function notePlaced(...packagePaths: string[]): void {
  const folder = folderNumber();
  const placed = packagePaths.map((packagePath) => path.basename(packagePath));
  const earlier = readPlaced().filter(
    ([name, itsFolder]) => !placed.includes(name) && (itsFolder !== folder || isThere(name)),
  );
  durableWriteJson(listPath(), Object.fromEntries([...earlier, ...placed.map((name) => [name, folder])]));
}

/** Gives a finished package its name. It is noted first: after a power cut, nothing else would tell whose it is. */
export async function placePackage(finished: string, packagePath: string): Promise<void> {
  notePlaced(packagePath);
  await renameWithTransientRetry(finished, packagePath);
}

/** Those of the packages that the till has placed in this folder, the last one first. */
export function onlyPlaced<Package extends { path: string }>(packages: readonly Package[]): Package[] {
  const folder = folderNumber();
  return readPlaced()
    .filter(([, itsFolder]) => itsFolder === folder)
    .flatMap(([name]) => packages.find((found) => path.basename(found.path) === name) ?? [])
    .reverse();
}
