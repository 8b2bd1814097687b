// The user's key ring keeps one key; secrets are encrypted with it here, so that each of them costs no question to it.
import { spawnSync } from "node:child_process";
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { SecretProtection } from "../desktop.ts";

const attributes = ["application", "orvela-pos", "purpose", "secret-protection"];
const ivBytes = 12;
const tagBytes = 16;

let key: Buffer | null | undefined;

function userKey(): Buffer | null {
  if (key === undefined) key = findOrMakeKey();
  return key;
}

function findOrMakeKey(): Buffer | null {
  // Without a session bus nobody would answer.
  if (!process.env.DBUS_SESSION_BUS_ADDRESS) return null;
  const found = secretTool(["lookup", ...attributes]);
  const stored = Buffer.from(found.stdout ?? "", "base64");
  if (stored.length === 32) return stored;
  // A complaint means that the key may well exist: a new one would make every secret unreadable.
  if (found.error || found.stderr) return null;
  const fresh = randomBytes(32);
  const { status } = secretTool(["store", "--label=Orvela POS", ...attributes], fresh.toString("base64"));
  return status === 0 ? fresh : null;
}

const secretTool = (args: string[], input = "") =>
  spawnSync("secret-tool", args, { input, encoding: "utf8", timeout: 30_000 });

export const keyringSecrets: SecretProtection = {
  isAvailable: () => userKey() !== null,
  protect(secret) {
    const iv = randomBytes(ivBytes);
    const cipher = createCipheriv("aes-256-gcm", requiredKey(), iv);
    const encrypted = Buffer.concat([cipher.update(secret, "utf8"), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), encrypted]);
  },
  reveal(protectedSecret) {
    const bytes = Buffer.from(protectedSecret);
    const decipher = createDecipheriv("aes-256-gcm", requiredKey(), bytes.subarray(0, ivBytes));
    decipher.setAuthTag(bytes.subarray(ivBytes, ivBytes + tagBytes));
    return decipher.update(bytes.subarray(ivBytes + tagBytes), undefined, "utf8") + decipher.final("utf8");
  },
};

function requiredKey(): Buffer {
  const found = userKey();
  if (!found) throw new Error("The key ring of the user can't be used");
  return found;
}
