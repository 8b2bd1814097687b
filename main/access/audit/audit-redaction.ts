// Keeps secrets out of the audit log. A secret is recognised by the name of its property.
import { isRecord } from "../../../shared/untrusted.ts";

const redacted = "[REDACTED]";

const normalizeKey = (key: string): string => key.replaceAll(/[\s_.-]/g, "").toLowerCase();

const codeKeys = new Set(["code", "rawcode", "promotioncode", "promocode"]);
const secret = /password|token|secret|pin$|pinhash$/;
const backupLocation = /backuppath|backupfilepath|backupdirectory|^absolutepath$/;

/** `path` holds the normalised names of the enclosing properties, outermost first. */
function shouldRedactKey(key: string, path: readonly string[]): boolean {
  const name = normalizeKey(key);
  const isBelow = (part: string) => path.some((outer) => outer.includes(part));
  return (
    secret.test(name) ||
    codeKeys.has(name) ||
    (name.includes("code") && isBelow("promo")) ||
    backupLocation.test(name) ||
    (name === "path" && isBelow("backup")) ||
    (name === "email" && isBelow("smtp"))
  );
}

/** A copy without secrets, ready to be written as JSON. */
export function redactAuditValue(value: unknown, path: readonly string[] = []): unknown {
  if (Array.isArray(value)) return value.map((item) => redactAuditValue(item, path));
  if (value instanceof Date) return value.toISOString();
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value)
      .filter(([, member]) => member !== undefined)
      .map(([key, member]) => [
        key,
        shouldRedactKey(key, path) ? redacted : redactAuditValue(member, [...path, normalizeKey(key)]),
      ]),
  );
}

/** Redacts a JSON text. A text that is not JSON is returned unchanged. */
export function redactJsonText(text: string): string {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return text;
  }
  return JSON.stringify(redactAuditValue(value));
}
