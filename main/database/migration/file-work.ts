import { lstatIfExists } from "../../runtime/files.ts";
import { inWorker } from "../../runtime/worker.ts";
import * as tasks from "./file-tasks.ts";

const threaded = inWorker<typeof tasks>(new URL("./file-tasks.ts", import.meta.url));
const smallBytes = 4 * 1024 * 1024;

/**
 * Returns the migration's file tasks. They run in a worker thread unless the file is so small that starting one would
 * take longer.
 */
export const workOn = (databasePath: string): typeof tasks | typeof threaded =>
  (lstatIfExists(databasePath)?.size ?? 0) < smallBytes ? tasks : threaded;
