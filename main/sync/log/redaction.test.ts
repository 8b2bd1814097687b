/*
 * Pins down what the sync log may keep of texts, identifiers and metadata. Texts go through the
 * redaction twice, because the second pass must change nothing. The metadata case runs one object
 * through the key lists, the nested objects and the text rules together.
 */
import { expect, test } from "vitest";
import { sanitizeCloudDiagnosticMetadata } from "./metadata-redaction.ts";
import { sanitizeCloudDiagnosticIdentifier, sanitizeCloudDiagnosticText } from "./text-redaction.ts";

// Null as the second item means that the text must come back unchanged. Those sentences are read
// back for the id in them, so even its 13 digits stay. The sentence with an e-mail address as its
// id does not qualify and is redacted.
test.each([
  ["Refusé (https://user:pw@cloud.test/api?x=1).", "Refusé ([REDACTED_URL])."],
  ["sent bearer opos_abc, then left", "sent Bearer [REDACTED], then left"],
  ["Authorization: Bearer abc; next", "Authorization: [REDACTED]; next"],
  ["got eyJhb.c-d.e_f today", "got [REDACTED_TOKEN] today"],
  ["password=two words; user=awa", "password=[REDACTED]; user=awa"],
  ['{"pinHash":"a\\"b","billingAddress":"Rue 1","n":1}', '{"pinHash":[REDACTED],"billingAddress":[REDACTED],"n":1}'],
  ["deviceToken= ", "deviceToken= "],
  ["awa@shop.example or +237 699 00 11 22", "[REDACTED_EMAIL] or [REDACTED_PHONE]"],
  ["(555) 123-4567 and 6181100000017", "[REDACTED_PHONE] and [REDACTED_NUMBER]"],
  ["7: Dépendance Product non encore synchronisée: 6181100000017.", null],
  ["Version 4 attendue avant ProductImage/hash:6181100000017, reçue 5.", null],
  ["Dépendance User non encore synchronisée: a@b.cm.", "Dépendance User non encore synchronisée: [REDACTED_EMAIL]."],
  ["C:\\Users\\Awa\\a.png /home/awa/b\0", "[USER_PROFILE]\\a.png [USER_PROFILE]/b\uFFFD"],
  ["INSERT 'Awa'\n SqliteError: disk full\n at run", "SqliteError: disk full"],
])("%j is stored and later shown as %j", (text, redacted) => {
  // For example, "password=[REDACTED]" matches the key rule again. The rule takes the marker
  // whole; if it stopped before the closing bracket, the second pass would give "[REDACTED]]".
  const stored = sanitizeCloudDiagnosticText(text);
  expect(stored).toBe(redacted ?? text);
  expect(sanitizeCloudDiagnosticText(stored)).toBe(stored);
});

// In a sentence, these 16 digits would become a number marker.
test("an identifier keeps its digits, but no secret", () => {
  expect(sanitizeCloudDiagnosticIdentifier("1234567890123456 token=x")).toBe("1234567890123456 token=[REDACTED]");
});

test("metadata keeps only known keys with the expected kind of value", () => {
  // The same object is passed under two keys. Only `queueCounts` comes out, because `context`
  // meets an object that was already seen.
  const counts = { pending: 2, failed: null, other: 1 };
  expect(
    sanitizeCloudDiagnosticMetadata({
      payload: { name: "Awa" },
      apiUrl: "https://cloud.test/api",
      apiOrigin: "https://user:pw@cloud.test:8443/api?key=1",
      aggregateId: "6181100000017",
      reason: "6181100000017",
      aggregateVersion: 3,
      retryCount: 3,
      pulledCount: 4,
      latencyMs: "slow",
      nextRetryAt: null,
      failedAt: new Date(0),
      modules: { syncTaxes: true, syncCustomers: "yes", other: true },
      capabilities: ["*", "secret"],
      eventTypes: ["SALE_CREATED", "two words", 1],
      error: { message: "pin=1234", stack: "at" },
      queueCounts: counts,
      context: counts,
    }),
  ).toEqual({
    apiUrl: "[REDACTED_URL]",
    apiOrigin: "https://cloud.test:8443",
    aggregateId: "6181100000017",
    reason: "[REDACTED_NUMBER]",
    retryCount: 3,
    pulledCount: 4,
    nextRetryAt: null,
    failedAt: "1970-01-01T00:00:00.000Z",
    modules: { syncTaxes: true },
    capabilities: ["*"],
    eventTypes: ["SALE_CREATED"],
    error: { message: "pin=[REDACTED]" },
    queueCounts: { pending: 2 },
  });
  // Broken JSON, an array and a missing value all give null, not an empty object.
  expect(["{", "[]", undefined].map(sanitizeCloudDiagnosticMetadata)).toEqual([null, null, null]);
});
