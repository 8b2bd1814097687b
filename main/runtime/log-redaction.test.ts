/*
 * Pins down what the log redaction removes and, just as much, what it must leave readable. Texts
 * go through the ordered patterns, keys through their own check, and whole values through the walk
 * that uses both. The expected results are exact, so a changed pattern, limit or placeholder shows
 * up here.
 */
import { expect, test } from "vitest";
import { newCorrelationId } from "./correlation.ts";
import { isSensitiveKey, redactTechnicalText, redactTechnicalValue } from "./log-redaction.ts";

// Several cases sit on a boundary. Thirteen digits are the fewest taken for a card, so a time in
// milliseconds is replaced too, while eight digits are too few for a phone number. A date is
// matched by itself, which keeps it from merging with the phone number after it. The last text is
// cut to 4000 characters before the patterns run: 3999 letters and the space remain, and the
// address is gone.
test.each([
  ["Authorization failed for bearer abc.def-1=", "Authorization failed for Bearer [REDACTED]"],
  ["token: s3cret, next", "token=[REDACTED], next"],
  ["TOKEN: s3cret", "TOKEN=[REDACTED]"],
  ['{"password":"hunter2","id":7}', '{"password=[REDACTED]","id":7}'],
  ["tokens: 3 pinned=4", "tokens: 3 pinned=4"],
  ["sent to -ana.silva@loja.pt-rui@loja.pt.", "sent to -[REDACTED_EMAIL][REDACTED_EMAIL]."],
  ["@scope/package and root@localhost", "@scope/package and root@localhost"],
  ["card 4111 1111-1111 1111 ok", "card [REDACTED_CARD] ok"],
  ["at 1705314023123", "at [REDACTED_CARD]"],
  ["call +33 (0)6 12.34.56.78 now", "call [REDACTED_PHONE] now"],
  ["2024-01-15T10:20, 2024-01-15 06.12.34.56.78", "2024-01-15T10:20, 2024-01-15 [REDACTED_PHONE]"],
  ["backup-20240115-102030 and 20240115102030_taxes", "backup-20240115-102030 and 20240115102030_taxes"],
  ["12345678 is short", "12345678 is short"],
  ["c:\\users\\Ana\\x and /home/ana/x", "[USER_PROFILE]\\x and [USER_PROFILE]/x"],
  [`${"x".repeat(3999)} ana@loja.pt`, `${"x".repeat(3999)} `],
])("text %#: %s", (text, clean) => expect(redactTechnicalText(text)).toBe(clean));

test("keys whose values stay out of the log", () => {
  // Punctuation and case are dropped before the comparison, so "x-auth-token" is tested as
  // "xauthtoken" and "pin_hash" as "pinhash".
  const sensitive =
    "userPassword x-auth-token Authorization customer_email shippingAddress payload PIN pin_hash track2 cvc";
  // Short words such as "pin" and "pan" must be the whole key, and "track" must begin it;
  // otherwise "panel" and "soundtrack" would be lost.
  const harmless = "pinCode newPin emailCount soundtrack panel id";
  expect(sensitive.split(" ").filter((key) => !isSensitiveKey(key))).toEqual([]);
  expect(harmless.split(" ").filter(isSensitiveKey)).toEqual([]);
});

test("values of every kind", () => {
  // Used twice without forming a loop. The set of seen objects spans the whole entry, so the
  // second use is written as "[CIRCULAR]" as well.
  const shared = { n: 1 };
  const self: Record<string, unknown> = { name: "loop" };
  self.self = self;
  // Each failure costs one member only: the getter throws, and so does toISOString on an invalid
  // date, but "kept" survives.
  const unreadable = {
    get broken() {
      throw new Error("no");
    },
    kept: 1,
    date: new Date(Number.NaN),
    toJSON: () => "never called",
  };
  // Assigning the name makes it an enumerable property, so it disappears only because it is
  // filtered out for errors.
  const failure = Object.assign(new Error("hidden"), { code: "EACCES", name: "OpenError" });
  const plain = {
    none: null,
    big: 12n,
    date: new Date(0),
    bytes: Buffer.from("abc"),
    call: () => 1,
    symbol: Symbol("x"),
  };
  const given = { ...plain, payload: { a: 1 }, first: shared, second: shared, self, unreadable, failure };
  expect(redactTechnicalValue(given)).toEqual({
    none: null,
    big: "12",
    date: "1970-01-01T00:00:00.000Z",
    bytes: "[BUFFER 3 bytes]",
    call: "[function]",
    symbol: "[symbol]",
    payload: "[REDACTED]",
    first: { n: 1 },
    second: "[CIRCULAR]",
    self: { name: "loop", self: "[CIRCULAR]" },
    unreadable: { broken: "[UNREADABLE]", kept: 1, date: "[UNREADABLE]", toJSON: "[function]" },
    failure: { code: "EACCES" },
  });
});

test("depth, members and items have limits; texts are still written at the deepest level", () => {
  const deep = (levels: number): unknown => (levels === 0 ? { text: "x" } : { text: "x", next: deep(levels - 1) });
  // The outermost object has depth 0, so six objects are written, at depths 0 to 5, and the one at
  // depth 6 is replaced.
  expect(JSON.stringify(redactTechnicalValue(deep(9)))).toBe(
    `${'{"text":"x","next":'.repeat(6)}"[MAX_DEPTH]"${"}".repeat(6)}`,
  );
  // "kept" and the empty array both lie at depth 6. Texts are handled before the depth is checked,
  // so only the array is replaced.
  expect(redactTechnicalValue([[[[[["kept", []]]]]]])).toEqual([[[[[["kept", "[MAX_DEPTH]"]]]]]]);
  const members = Object.fromEntries(Array.from({ length: 51 }, (_, index) => [`m${index}`, index]));
  expect(Object.keys(redactTechnicalValue(members) as object)).toHaveLength(50);
  expect(redactTechnicalValue(Array(31).fill(0))).toHaveLength(30);
});

test("correlation ids reach the log unchanged", () => {
  // Digits within an id could look like a card or phone number, so many ids are tried.
  const ids = Array.from({ length: 500 }, newCorrelationId);
  expect(ids.filter((id) => redactTechnicalText(id) !== id)).toEqual([]);
  expect(new Set(ids).size).toBe(500);
});
