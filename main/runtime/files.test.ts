/*
 * Tests the path check, the retries of both rename functions and the clean-up after a failed
 * write. Failures are simulated by spies on the file functions, and real files in test folders
 * show the result.
 */
import fs from "node:fs";
import path from "node:path";
import { describe, expect, test } from "vitest";
import { spyOnFiles } from "../../test/fixtures/file-system.ts";
import { newDataDirectory } from "../../test/setup.ts";
import { durableRename, isInside, renameWithTransientRetry, writeNewFile } from "./files.ts";
import { getBaseRuntimeRoot } from "./profile.ts";

// `..hidden` is an ordinary name despite its dots, and `/shop/database` only shares the beginning
// of the folder's name.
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

describe.each([durableRename, renameWithTransientRetry])("$name", (rename) => {
  // Keeps the real function, which the spies call once their simulated failures are used up.
  const { renameSync } = fs;
  function twoFiles(): [string, string] {
    const folder = newDataDirectory();
    for (const name of ["new", "old"]) fs.writeFileSync(path.join(folder, name), name);
    return [path.join(folder, "new"), path.join(folder, "old")];
  }

  // The numbers are the failures simulated and the attempts expected. Two failures need a third
  // attempt; a lasting lock gets six, one before each of the five delays and a last one; a full
  // disk is not retried.
  test.each([
    ["waits for a virus scanner", "EBUSY", 2, 3, "renamed"],
    ["does not wait for ever", "EPERM", 99, 6, "EPERM"],
    ["does not wait for a full disk", "ENOSPC", 99, 1, "ENOSPC"],
  ])("%s", async (_, code, failures, attempts, outcome) => {
    let calls = 0;
    const spy = spyOnFiles("renameSync").mockImplementation((from, to) => {
      if (++calls <= failures) throw Object.assign(new Error(code), { code });
      renameSync(from, to);
    });
    // The async wrapper turns the synchronous throw of `durableRename` into a rejection, so both
    // functions are checked alike.
    const renaming = (async () => rename(...twoFiles()))();
    expect(
      await renaming.then(
        () => "renamed",
        (error) => error.code,
      ),
    ).toBe(outcome);
    expect(spy).toHaveBeenCalledTimes(attempts);
  });

  test.runIf(process.platform === "win32")("replaces a file that was open at the first try", async () => {
    const [from, to] = twoFiles();
    const reader = fs.openSync(to, "r");
    spyOnFiles("renameSync").mockImplementationOnce(() => {
      try {
        renameSync(from, to);
        expect.fail("Windows replaced an open file");
      } finally {
        // Closing the reader after the first failure lets the next attempt succeed.
        fs.closeSync(reader);
      }
    });
    await rename(from, to);
    expect(fs.readFileSync(to, "utf8")).toBe("new");
  });
});

test("a full disk leaves no empty file behind, and an existing file is never removed", () => {
  const existing = path.join(getBaseRuntimeRoot(), "existing");
  writeNewFile(existing, "first");
  // Opening fails before the clean-up applies, so the existing file stays.
  expect(() => writeNewFile(existing, "second")).toThrow("EEXIST");

  // The file has already been created when its content fails to be written, so it must be removed
  // again.
  spyOnFiles("writeFileSync").mockImplementation(() => {
    throw new Error("ENOSPC");
  });
  expect(() => writeNewFile(path.join(getBaseRuntimeRoot(), "lock"), "{}")).toThrow("ENOSPC");
  expect(fs.readdirSync(getBaseRuntimeRoot())).toEqual(["existing"]);
  expect(fs.readFileSync(existing, "utf8")).toBe("first");
});
