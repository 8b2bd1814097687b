/*
 * Overlapping sends of one key must share a single run, and the key is held only while that run
 * lasts.
 */
import { expect, test, vi } from "vitest";
import { runIdempotentlyInProcess } from "./idempotency.ts";

test("overlapping sends of a key share one run, and other content is refused meanwhile", async () => {
  // The promise stays open until the test resolves it, so the entry is still in flight when the
  // other content arrives.
  const { promise, resolve } = Promise.withResolvers<string>();
  const operation = vi.fn(() => promise);
  const sends = [1, 2].map(() => runIdempotentlyInProcess("print", "key", "hash", operation));

  await expect(runIdempotentlyInProcess("print", "key", "other", operation)).rejects.toMatchObject({
    code: "IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD",
  });
  // The scope is part of the entry's name: "return:key" finds nothing under "print:key", so the
  // hashes are never compared.
  expect(await runIdempotentlyInProcess("return", "key", "other", () => "its own")).toBe("its own");
  resolve("printed");
  expect(await Promise.all(sends)).toEqual(["printed", "printed"]);
  expect(operation).toHaveBeenCalledTimes(1);
});

test("a failure reaches every sender and frees the key", async () => {
  const jam = vi.fn(() => Promise.reject(new Error("paper jam")));
  const sends = await Promise.allSettled([1, 2].map(() => runIdempotentlyInProcess("print", "key", "hash", jam)));

  expect(sends.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(jam).toHaveBeenCalledTimes(1);
  // Other content passes only because the failed run deleted its entry; a leftover one would
  // refuse it.
  expect(await runIdempotentlyInProcess("print", "key", "other", () => "printed")).toBe("printed");
});
