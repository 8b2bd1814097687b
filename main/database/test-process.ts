// Runs a program in a process of its own, which may kill itself: what a crash leaves behind is then real.
import { execFile } from "node:child_process";
import { tmpdir } from "node:os";
import path from "node:path";

/** Answers what the program printed last, read as JSON. */
export function runProgram<T>(program: string, environment: NodeJS.ProcessEnv): Promise<T | "killed"> {
  // Every process loads the same modules.
  const NODE_COMPILE_CACHE = path.join(process.env.ORVELA_TEST_RUN_DIR ?? tmpdir(), "compiled");
  const env = { ...process.env, NODE_COMPILE_CACHE, ...environment };
  return new Promise((resolve, reject) =>
    execFile(process.execPath, ["--eval", program], { env }, (error, output) => {
      if (error?.signal === "SIGKILL") resolve("killed");
      else if (error) reject(error);
      else resolve(JSON.parse(output.trimEnd().split("\n").at(-1) ?? ""));
    }),
  );
}
