// npm run bench [topic ...]: measures each topic on a filled shop of its own, and asserts nothing. A topic is a file in
// scripts/bench that exports `measure` and, if the ordinary shop is too small for it, `size`.
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { bootstrapDatabase } from "../main/app/bootstrap.ts";
import { disconnectDatabaseClient } from "../main/database/client.ts";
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
    await bootstrapDatabase();
    await fillShop(size);
    await measure((what, figure) => console.log(`  ${what.padEnd(56)} ${figure}`));
  } finally {
    await disconnectDatabaseClient();
    await technicalLogger.flush();
    rmSync(folder, { recursive: true, force: true });
  }
}
