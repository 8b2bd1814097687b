import { lstatIfExists } from "../../runtime/files.ts";
import { inWorker } from "../../runtime/worker.ts";
import * as tasks from "./file-tasks.ts";

const threaded = inWorker<typeof tasks>(new URL("./file-tasks.ts", import.meta.url));
const smallBytes = 4 * 1024 * 1024;

/** What the migration does inside a database file. With a small one it is done before a thread would have started. */
export const workOn = (databasePath: string): typeof tasks | typeof threaded =>
  (lstatIfExists(databasePath)?.size ?? 0) < smallBytes ? tasks : threaded;
