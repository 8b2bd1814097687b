// Creates one temporary folder for everything that a test run writes, and deletes it afterwards.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";

export default function openRunDirectory() {
  const directory = mkdtempSync(path.join(tmpdir(), "orvela-tests-"));
  process.env.ORVELA_TEST_RUN_DIR = directory;
  // Browsers and their drivers leave temporary files behind.
  process.env.TMPDIR = directory;
  // Tests start many processes and threads that load the service. They share what the first one has compiled.
  process.env.NODE_COMPILE_CACHE ??= path.join(directory, "code-cache");
  return () => rmSync(directory, { recursive: true, force: true, maxRetries: 3 });
}
