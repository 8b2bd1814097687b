// Removes sensitive data from technical log entries and limits their size.
const maxTextLength = 4000;
const maxDepth = 6;
const maxMembers = 50;
const maxItems = 30;
const redacted = "[REDACTED]";

const keyWords =
  "password|passwordHash|pin|nip|pinHash|token|accessToken|refreshToken|sessionToken|authorization|" +
  "cookie|secret|activationKey|cvv|cvc|pan|idempotencyKey|clientRequestId";

/** A date, or the date and time in the name of a backup or migration. */
const dates = "(?<!\\d)((?:19|20)\\d\\d(?:-[01]\\d-[0-3]\\d|[01]\\d[0-3]\\d-?[0-2]\\d[0-5]\\d[0-5]\\d))(?!\\d)";

// The order matters: a card number would otherwise be taken for a phone number.
const patterns: readonly [RegExp, (found: string, group?: string) => string][] = [
  [/\bBearer\s+[A-Za-z0-9._~+/=-]+/gi, () => `Bearer ${redacted}`],
  [
    new RegExp(`\\b(${keyWords})\\b["']?\\s*[:=]\\s*["']?[^\\s"',;}\\]]+`, "gi"),
    (_, keyWord) => `${keyWord}=${redacted}`,
  ],
  // Also matches words without a domain and leaves them unchanged. Retrying from each of their letters would be slow.
  [
    /\b[A-Z0-9._%+-]+(@[A-Z0-9.-]+\.[A-Z]{2,}\b)?/gi,
    (found, domain) => (domain === undefined ? found : "[REDACTED_EMAIL]"),
  ],
  // These two also match dates and leave them as they are.
  [new RegExp(`${dates}|\\d(?:[ -]*\\d){12,18}`, "g"), (_, date) => date ?? "[REDACTED_CARD]"],
  [new RegExp(`${dates}|\\+?\\d[\\d .()-]{7,}\\d`, "g"), (_, date) => date ?? "[REDACTED_PHONE]"],
  [/[A-Z]:\\Users\\[^\\\s]+/gi, () => "[USER_PROFILE]"],
  [/\/home\/[^/\s]+/g, () => "[USER_PROFILE]"],
];

export function redactTechnicalText(text: string): string {
  let clean = text.slice(0, maxTextLength);
  for (const [pattern, replacement] of patterns) clean = clean.replace(pattern, replacement);
  return clean;
}

const sensitivePart =
  /password|token|authorization|cookie|secret|activation|cardnumber|magnetictrack|phone|address|paymentrequest/;
const sensitiveWhole = /^(?:pin|nip|pan|cvv|cvc|idempotencykey|clientrequestid|payload|requestbody|track.*)$/;
const sensitiveEnd = /(?:pinhash|email)$/;

export function isSensitiveKey(key: string): boolean {
  const plain = key.replace(/[^A-Za-z0-9]/g, "").toLowerCase();
  return sensitivePart.test(plain) || sensitiveWhole.test(plain) || sensitiveEnd.test(plain);
}

export const redactTechnicalValue = (value: unknown): unknown => sanitizeMember({ value }, "value", 0, new Set());

/** A property that cannot be read, such as a getter that throws, must not lose the rest of the entry. */
function sanitizeMember(holder: object, key: string | number, depth: number, seen: Set<object>): unknown {
  try {
    return sanitizeValue(holder[key as keyof typeof holder], depth, seen);
  } catch {
    return "[UNREADABLE]";
  }
}

function sanitizeValue(value: unknown, depth: number, seen: Set<object>): unknown {
  if (typeof value === "string") return redactTechnicalText(value);
  if (typeof value === "bigint") return value.toString();
  if (typeof value === "function" || typeof value === "symbol") return `[${typeof value}]`;
  if (typeof value !== "object" || value === null) return value;
  if (value instanceof Date) return value.toISOString();
  if (ArrayBuffer.isView(value)) return `[BUFFER ${value.byteLength} bytes]`;
  if (depth >= maxDepth) return "[MAX_DEPTH]";
  if (seen.has(value)) return "[CIRCULAR]";
  seen.add(value);
  if (Array.isArray(value)) {
    return value.slice(0, maxItems).map((_, index) => sanitizeMember(value, index, depth + 1, seen));
  }
  return Object.fromEntries(
    ownKeys(value)
      .slice(0, maxMembers)
      .map((key) => [key, isSensitiveKey(key) ? redacted : sanitizeMember(value, key, depth + 1, seen)]),
  );
}

// For an error nested in other data, only its extra properties are kept, such as its code.
function ownKeys(value: object): string[] {
  const keys = Object.keys(value);
  return value instanceof Error ? keys.filter((key) => !["name", "message", "stack"].includes(key)) : keys;
}
