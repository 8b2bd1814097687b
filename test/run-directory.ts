// One folder for everything that a test run writes; it goes when the run ends.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";

export default function openRunDirectory() {
  const directory = mkdtempSync(path.join(tmpdir(), "orvela-tests-"));
  process.env.ORVELA_TEST_RUN_DIR = directory;
  // What browsers and their drivers leave behind.
  process.env.TMPDIR = directory;
  return () => rmSync(directory, { recursive: true, force: true, maxRetries: 3 });
}
