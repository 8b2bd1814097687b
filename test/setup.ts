// Every test file has a data directory of its own: nothing is written into the developer's shop.
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";

export const newDataDirectory = () => mkdtempSync(path.join(process.env.ORVELA_TEST_RUN_DIR ?? tmpdir(), "shop-"));

// The process of another till is told which directory is its own.
process.env.ORVELA_POS_DATA_DIR = process.env.ORVELA_TEST_TILL_DIR ?? newDataDirectory();
