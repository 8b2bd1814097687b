// npm run bench [topic ...]: measures on a filled shop of its own, and asserts nothing. A topic is a file in
// scripts/bench that exports `measure`.
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { bootstrapDatabase } from "../main/database/bootstrap.ts";
import { disconnectDatabaseClient } from "../main/database/client.ts";
import { technicalLogger } from "../main/runtime/technical-log.ts";
import { fillShop } from "./fill-shop.ts";
import type { Report } from "./measure.ts";

const wanted = process.argv.slice(2);
const folder = mkdtempSync(join(tmpdir(), "orvela-bench-"));
process.env.ORVELA_POS_DATA_DIR = folder;
try {
  await bootstrapDatabase();
  await fillShop({ products: 5000, customers: 500, sales: 3000 });
  for (const file of readdirSync(new URL("bench/", import.meta.url)).sort()) {
    const topic = basename(file, ".ts");
    if (wanted.length > 0 && !wanted.includes(topic)) continue;
    const { measure } = (await import(`./bench/${file}`)) as { measure: (report: Report) => void | Promise<void> };
    console.log(`\n${topic}`);
    await measure((what, figure) => console.log(`  ${what.padEnd(56)} ${figure}`));
  }
} finally {
  await disconnectDatabaseClient();
  await technicalLogger.flush();
  rmSync(folder, { recursive: true, force: true });
}
