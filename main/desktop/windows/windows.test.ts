/*
 * Tests the Windows side of the desktop against real files, real secret protection and, under
 * Wine, the real registry. The browser search runs on whatever platform the tests run on, because
 * its folders come from environment variables that can be pointed into the runtime root. The other
 * tests reach functions that load `shell.ts`, so they need win32.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { getBaseRuntimeRoot } from "../../runtime/profile.ts";
import { windows } from "./windows.ts";

const inRoot = (name: string) => path.join(getBaseRuntimeRoot(), name);

test("Edge is preferred to Chrome, wherever each is installed", () => {
  // Registered before the variables are stubbed, so they are restored even when an expectation
  // fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  for (const name of ["ProgramFiles(x86)", "ProgramFiles", "LOCALAPPDATA"]) vi.stubEnv(name, inRoot(name));
  expect(windows.findBrowser()).toBeNull();
  // Chrome comes first and alone. On the second pass both files exist, and Edge has to win
  // although it lies under another variable.
  for (const name of [
    "ProgramFiles/Google/Chrome/Application/chrome.exe",
    "LOCALAPPDATA/Microsoft/Edge/Application/msedge.exe",
  ]) {
    mkdirSync(path.dirname(inRoot(name)), { recursive: true });
    writeFileSync(inRoot(name), "");
    expect(windows.findBrowser()).toBe(inRoot(name));
  }
});

describe.runIf(process.platform === "win32")("on Windows", () => {
  test("a secret comes back, unless it was tampered with", async () => {
    const { isAvailable, protect, reveal } = windows.secrets;
    expect(await isAvailable()).toBe(true);
    const stored = Buffer.from(await protect("clé de la caisse €"));
    expect(stored.includes("caisse")).toBe(false);
    expect(await reveal(stored)).toBe("clé de la caisse €");
    // Flipping the lowest bit always changes the byte, so the text to reveal is certain to differ
    // from what was protected.
    const place = stored.length - 30;
    stored.writeUInt8(stored.readUInt8(place) ^ 1, place);
    await expect(reveal(stored)).rejects.toThrow("Le stockage protégé a refusé le secret");
  });

  test("the documents folder exists, on one of the drives", () => {
    const folder = windows.documentsFolder();
    expect([path.basename(folder), statSync(folder).isDirectory()]).toEqual(["Documents", true]);
    expect(windows.drives()).toContain(path.parse(folder).root);
  });

  // Only under Wine, because it changes the registry.
  test.runIf(process.env.ORVELA_TEST_WINE_PRINTED)(
    "an address arrives whole at the program that opens it",
    async () => {
      const [script, heard] = [inRoot("open.cjs"), inRoot("heard")];
      // Arguments are joined with "|", so an address split at its space would show up as two
      // parts.
      writeFileSync(script, `require("fs").writeFileSync(${JSON.stringify(heard)}, process.argv.slice(2).join("|"))`);
      const command = `"${process.execPath}" "${script}" "%1"`;
      execFileSync("reg", ["delete", "HKCR\\https\\shell", "/f"]);
      execFileSync("reg", ["add", "HKCR\\https\\shell\\open\\command", "/ve", "/d", command, "/f"]);
      windows.openAddress('https://shop.example/?a=1&b="x y"&calc');
      // `openAddress` returns before the helper process has opened anything. Until the file exists
      // the read throws, and the poll tries again.
      await expect.poll(() => readFileSync(heard, "utf8")).toBe("https://shop.example/?a=1&b=%22x%20y%22&calc");
    },
  );
});
