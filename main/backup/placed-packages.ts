// The packages that the till has put into its backup folder itself. Only these make way for newer ones: what a person has
// brought, or moved away and back, may be the only copy. The list is in no backup, so a restore leaves it as it is.
import { existsSync, readFileSync, statSync } from "node:fs";
import path from "node:path";
import { dayMs } from "../../shared/days.ts";
import { readJson } from "../../shared/untrusted.ts";
import { getDatabaseClient } from "../database/client.ts";
import { durableWriteJson } from "../runtime/files.ts";
import { getDataDirectory } from "../runtime/profile.ts";
import { recordedPackagePath } from "./packages.ts";

const listPath = () => path.join(getDataDirectory(), "placed-backups.json");

/** The system notes this time when a folder is made, moved or renamed. No copy has it, and nobody can set it. */
const markOf = (packagePath: string) =>
  String(statSync(packagePath, { bigint: true, throwIfNoEntry: false })?.ctimeNs ?? "missing");

function readMarks(): unknown[] {
  if (!existsSync(listPath())) return marksOfEarlierVersion();
  const marks = readJson(readFileSync(listPath(), "utf8"));
  return Array.isArray(marks) ? marks : [];
}

/** It had no list. What it made or received has a record, and has not moved since. */
const marksOfEarlierVersion = () =>
  getDatabaseClient()
    .many("BackupRecord", { status: "CREATED" })
    .flatMap((record) => {
      const folder = recordedPackagePath(record);
      const hasMoved = folder && statSync(folder).ctimeMs > record.createdAt.getTime() + dayMs;
      return folder && !hasMoved ? markOf(folder) : [];
    });

/** Call it once the package has its final name. */
export const notePlaced = (packagePath: string): void =>
  durableWriteJson(listPath(), [...readMarks(), markOf(packagePath)]);

export function onlyPlaced<Package extends { path: string }>(packages: readonly Package[]): Package[] {
  const marks = readMarks();
  return packages.filter((found) => marks.includes(markOf(found.path)));
}
