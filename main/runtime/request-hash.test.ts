/*
 * Equal requests must give equal text and hence equal hashes, while a real difference must change
 * the hash.
 */
import { expect, test } from "vitest";
import { canonicalJson } from "../../shared/canonical-json.ts";
import { idempotencyRequestHash } from "./request-hash.ts";

test("a value has one text, whatever the order of its members", () => {
  const request = {
    note: null,
    Items: [{ b: "é\n", a: 1.5 }, undefined],
    code: undefined,
    item: true,
    saleBee: 1,
    saleCash: 2,
  };
  // Undefined members vanish, but an undefined item becomes null so that later items keep their
  // positions. "item" precedes "Items", so the order is not that of the character codes.
  const text = '{"item":true,"Items":[{"a":1.5,"b":"é\\n"},null],"note":null,"saleBee":1,"saleCash":2}';
  expect(canonicalJson(request)).toBe(text);
  expect(canonicalJson(Object.fromEntries(Object.entries(request).reverse()))).toBe(text);
  // JavaScript itself lists the key 2 before 10; the canonical text compares them as texts.
  expect(canonicalJson({ 10: "a", 2: "b", at: new Date(0) })).toBe(
    '{"10":"a","2":"b","at":"1970-01-01T00:00:00.000Z"}',
  );
  expect(canonicalJson(undefined)).toBe("null");
});

test("the hash of a request", () => {
  // printf '{"a":"é","b":[1,2]}' | sha256sum
  expect(idempotencyRequestHash({ b: [1, 2], a: "é" })).toBe(
    "9cfb1f938a87f2b8f3b8cc429c7a09116d54f048322742d4c23d4767b85f85da",
  );
  // Order is ignored for members only; in a list it is part of the content.
  expect(idempotencyRequestHash({ a: [1, 2] })).not.toBe(idempotencyRequestHash({ a: [2, 1] }));
  expect(idempotencyRequestHash({ a: 1 })).toBe(idempotencyRequestHash({ a: 1, b: undefined }));
  // Unlike an undefined member, null is content.
  expect(idempotencyRequestHash({ a: 1 })).not.toBe(idempotencyRequestHash({ a: 1, b: null }));
});
