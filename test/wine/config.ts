// The tests that run under Wine: the adapter's, and those that depend on how Windows treats files and processes.
import { defineConfig } from "vitest/config";
import base from "../../vitest.config.ts";

export default defineConfig({
  test: {
    ...base.test,
    include: [
      "main/desktop/{,windows/}*.test.ts",
      "main/runtime/{files,profile,technical-log}.test.ts",
      "main/database/migration/migrate.test.ts",
      "main/backup/**/*.test.ts",
      "main/app/{image-scheme,log-export,updates/updates,profile-switch/transition-state}.test.ts",
      "main/catalog/images/*.test.ts",
      "main/pricing/codes/promotion-code-key.test.ts",
      "main/printing/receipts/receipt-logo.test.ts",
      "main/sales/recovery/*.test.ts",
      "main/sync/{connection/connection,media/media}.test.ts",
    ],
    // They start dozens of processes at once, which Wine does not always manage.
    exclude: ["**/crash.test.ts"],
    maxWorkers: 4,
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
