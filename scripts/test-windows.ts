// `npm run test:windows [FILTER ...]`: runs the tests of test/wine/config.ts under Wine, with a private print spooler.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { startSpooler } from "../test/spooler/spooler.ts";
import { runNodeUnderWine } from "../test/wine/wine.ts";

const vitest = ["node_modules/vitest/vitest.mjs", "run", "--config", "test/wine/config.ts", "--root", "."];
const folder = mkdtempSync(path.join(tmpdir(), "orvela-wine-"));
const spooler = await startSpooler();
try {
  // The printers that main/desktop/windows/printers.test.ts expects.
  const postScriptFilter = spooler.wineFilter;
  spooler.addPrinter("Receipts", { postScriptFilter, marginMm: 4 });
  spooler.addPrinter("Labels", { postScriptFilter });
  spooler.addPrinter("Refusing");
  spooler.makeDefault("Receipts");
  spooler.refuseJobs("Refusing");
  // Wine shows the files of Linux on drive Z.
  process.env.ORVELA_TEST_WINE_PRINTED = `Z:${spooler.outputFolder}`;
  process.exitCode = await runNodeUnderWine(folder, [...vitest, ...process.argv.slice(2)]);
} finally {
  await spooler.stop();
  rmSync(folder, { recursive: true, force: true });
}
