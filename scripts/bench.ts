// npm run bench [topic ...]: measures each topic on a filled shop of its own, and asserts nothing. A topic is a file in
// scripts/bench that exports `measure` and, if the ordinary shop is too small for it, `size`.
// Filling a large shop takes minutes. With ORVELA_BENCH_SHOP set to a folder that scripts/fill-shop.ts has filled, each
// topic measures on a copy of that shop instead.
import { cpSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { bootstrapDatabase } from "../main/app/bootstrap.ts";
import { disconnectDatabaseClient } from "../main/database/client.ts";
import { fsyncFile } from "../main/database/database-file.ts";
import { verifyCompleteness } from "../main/database/migration/checks.ts";
import { readPackagedMigrations } from "../main/database/migration/packaged.ts";
import { getDatabasePath } from "../main/runtime/profile.ts";
import { technicalLogger } from "../main/runtime/technical-log.ts";
import type { ShopSize } from "./fill/filling.ts";
import { fillShop } from "./fill-shop.ts";
import type { Report } from "./measure.ts";

interface Topic {
  measure(report: Report): void | Promise<void>;
  size?: Partial<ShopSize>;
}

const topics = readdirSync(new URL("bench/", import.meta.url), "utf8")
  .map((file) => path.basename(file, ".ts"))
  .sort();
const wanted = process.argv.slice(2);
const unknown = wanted.find((name) => !topics.includes(name));
if (unknown) {
  console.error(`There is no topic "${unknown}", but: ${topics.join(", ")}`);
  process.exit(1);
}
for (const name of wanted.length > 0 ? wanted : topics) {
  console.log(`\n${name}`);
  await measureTopic((await import(`./bench/${name}.ts`)) as Topic);
}

async function measureTopic({ measure, size = { products: 5000, customers: 500, sales: 3000 } }: Topic): Promise<void> {
  const folder = mkdtempSync(path.join(tmpdir(), "orvela-bench-"));
  process.env.ORVELA_POS_DATA_DIR = folder;
  try {
    if (process.env.ORVELA_BENCH_SHOP) await copyShop(process.env.ORVELA_BENCH_SHOP, folder);
    else await bootstrapDatabase().then(() => fillShop(size));
    await measure((what, figure) => console.log(`  ${what.padEnd(56)} ${figure}`));
  } finally {
    await disconnectDatabaseClient();
    await technicalLogger.flush();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function copyShop(source: string, folder: string): Promise<void> {
  cpSync(source, folder, { recursive: true });
  // Otherwise the first commit would wait until the whole copy is on the disk.
  await fsyncFile(getDatabasePath());
  // Refuses a shop that an older version has filled: it may lack an index.
  verifyCompleteness(getDatabasePath(), readPackagedMigrations().items);
}
