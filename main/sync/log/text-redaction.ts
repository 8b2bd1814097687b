// Removes secrets and personal data from the texts of the sync log. A text passes here when it is stored and again
// when it is shown, so a second pass must leave the markers whole.
import { parseMissingDependency, parseVersionGap } from "../../../shared/cloud/messages.ts";

type Rule = readonly [pattern: RegExp, replace: (found: string, group?: string) => string];

const marker = String.raw`\[[A-Z_]+\]`;
/** Each also matches as the end of a longer name, such as "deviceToken" or "customerEmail". */
const sensitiveKeys =
  "password|pin|nip|token|authorization|cookie|secret|apiKey|activationKey|idempotencyKey|clientRequestId|" +
  "payload|payloadJson|hash|sha256|fingerprint|email|phone|address|fullName|contact|cvv|cvc|cardNumber";
const quotedValue = String.raw`"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'`;
const bareValue = String.raw`(?!\s)(?:${marker}|[^,;}\]\r\n])+`;

// The rules for signed tokens and e-mail addresses also match a word that only begins like one, and leave it unchanged.
// Retrying from each of its letters would be slow.
const secrets: readonly Rule[] = [
  [/https?:\/\/[^\s<>"')\]]*/gi, () => "[REDACTED_URL]"],
  [new RegExp(String.raw`\bBearer\s+(?:${marker}|[^\s,;"'}\]])+`, "gi"), () => "Bearer [REDACTED]"],
  [/\beyJ[\w-]+(\.[\w-]+\.[\w-]+\b)?/g, (found, rest) => (rest ? "[REDACTED_TOKEN]" : found)],
  [
    new RegExp(String.raw`((?:${sensitiveKeys})["']?\s*[:=]\s*)(?:${quotedValue}|${bareValue})`, "gi"),
    (_, key) => `${key}[REDACTED]`,
  ],
  [/\b[\w.%+-]+(@[A-Z0-9.-]+\.[A-Z]{2,}\b)?/gi, (found, domain) => (domain ? "[REDACTED_EMAIL]" : found)],
  [/(?<![\w-])\+\d[\d\s().-]{7,}\d(?![\w-])/g, () => "[REDACTED_PHONE]"],
];

const numbers: readonly Rule[] = [
  [/(?<![\w-])(?:\(\d{3}\)[\s.-]?|\d{3}[\s.-])\d{3}[\s.-]\d{4}(?![\w-])/g, () => "[REDACTED_PHONE]"],
  // The id of a missing dependency stays, also where the sentence is quoted in a longer text.
  [
    /(Dépendance [A-Za-z]+ non encore synchronisée: \d+\.)|(?<![\w-])\d{10,19}(?![\w-])/g,
    (_, dependency) => dependency ?? "[REDACTED_NUMBER]",
  ],
];

const paths: readonly Rule[] = [
  [/[A-Z]:\\Users\\[^\\\s]+/gi, () => "[USER_PROFILE]"],
  [/\/home\/[^/\s]+/g, () => "[USER_PROFILE]"],
];

const databaseErrorName = /DatabaseError|SqliteError/i;

/** For sentences. */
export const sanitizeCloudDiagnosticText = (text: string): string => sanitize(text, [...secrets, ...numbers, ...paths]);

/** For single values such as ids, revisions and dates, whose digits must stay. */
export const sanitizeCloudDiagnosticIdentifier = (text: string): string => sanitize(text, [...secrets, ...paths]);

export const sanitizeLastError = (text: string | null): string | null =>
  text ? sanitizeCloudDiagnosticText(text) : null;

function sanitize(text: string, rules: readonly Rule[]): string {
  if (isReadBack(text)) return text;
  // What surrounds the line of a database error is a stack or a statement, which may quote the shop's data.
  let clean =
    text
      .split(/\r?\n/)
      .findLast((line) => databaseErrorName.test(line))
      ?.trim() ?? text;
  for (const [pattern, replace] of rules) clean = clean.replace(pattern, replace);
  return clean.replaceAll("\0", "\uFFFD");
}

/** The inbox finds what an event waits for in these sentences, so they stay whole. */
function isReadBack(text: string): boolean {
  const id = parseMissingDependency(text)?.cloudId ?? parseVersionGap(text)?.aggregateId;
  return id !== undefined && /^[\w-][\w.:-]{0,299}$/.test(id);
}
