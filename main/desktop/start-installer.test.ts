import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { eventually } from "../../test/eventually.ts";

test("the installer runs when the application has ended, and starts it again with its arguments", async () => {
  const folder = mkdtempSync(path.join(process.env.ORVELA_TEST_RUN_DIR ?? tmpdir(), "install-"));
  const inFolder = (name: string) => path.join(folder, name);
  mkdirSync(inFolder("updates"));
  writeFileSync(inFolder("updates/setup"), `#!/bin/sh\necho new > ${inFolder("version")}\n`, { mode: 0o700 });
  writeFileSync(
    inFolder("application.ts"),
    `import { existsSync, writeFileSync } from "node:fs";
    import { startInstaller } from ${JSON.stringify(new URL("./start-installer.ts", import.meta.url))};
    if (existsSync(${JSON.stringify(inFolder("version"))}))
      writeFileSync(${JSON.stringify(inFolder("started-again"))}, process.argv.slice(2).join());
    else await startInstaller(${JSON.stringify(inFolder("updates/setup"))});`,
  );
  execFileSync(process.execPath, [inFolder("application.ts"), "--kept"]);
  await vi.waitFor(() => expect(readFileSync(inFolder("started-again"), "utf8")).toBe("--kept"), { timeout: 4000 });
  await eventually(() => !existsSync(inFolder("updates")));
});
