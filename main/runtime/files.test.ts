import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import path from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { isInside, renameWithTransientRetry, writeNewFile } from "./files.ts";
import { getBaseRuntimeRoot } from "./profile.ts";

test.each([
  ["/shop/data/a.png", true],
  ["/shop/data/..hidden/a.png", true],
  ["/shop/data/x/../../data/a.png", true],
  ["/shop/data", false],
  ["/shop/database/a.png", false],
  ["/shop/data/../a.png", false],
])("%s lies in the folder: %s", (file, verdict) => {
  expect(isInside(file, "/shop/data/")).toBe(verdict);
});

test("a rename waits for a virus scanner, but not for ever", async () => {
  const failing = (times: number, code: string) => {
    let calls = 0;
    const rename = () => {
      if (++calls <= times) throw Object.assign(new Error(code), { code });
    };
    return renameWithTransientRetry("a", "b", { rename, delaysMs: [1, 1, 1, 1, 1] }).then(() => calls);
  };
  expect(await failing(5, "EBUSY")).toBe(6);
  await expect(failing(6, "EPERM")).rejects.toThrow("EPERM");
  await expect(failing(1, "ENOSPC")).rejects.toThrow("ENOSPC");
});

test("a full disk leaves no empty file behind, and an existing file is never removed", () => {
  const existing = path.join(getBaseRuntimeRoot(), "existing");
  writeNewFile(existing, "first");
  expect(() => writeNewFile(existing, "second")).toThrow("EEXIST");

  const write = vi.spyOn(fs, "writeFileSync").mockImplementation(() => {
    throw new Error("ENOSPC");
  });
  syncBuiltinESMExports();
  onTestFinished(() => {
    write.mockRestore();
    syncBuiltinESMExports();
  });
  expect(() => writeNewFile(path.join(getBaseRuntimeRoot(), "lock"), "{}")).toThrow("ENOSPC");
  expect(fs.readdirSync(getBaseRuntimeRoot())).toEqual(["existing"]);
  expect(fs.readFileSync(existing, "utf8")).toBe("first");
});
