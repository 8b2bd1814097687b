// Every test file has a data directory of its own: nothing is written into the developer's shop.
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";

process.env.ORVELA_POS_DATA_DIR = mkdtempSync(path.join(process.env.ORVELA_TEST_RUN_DIR ?? tmpdir(), "shop-"));
