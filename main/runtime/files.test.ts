import { expect, test } from "vitest";
import { isInside, renameWithTransientRetry } from "./files.ts";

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
