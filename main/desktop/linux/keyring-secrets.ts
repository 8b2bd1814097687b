// The user's key ring holds one key, which is fetched once. Secrets are encrypted with that key here.
import { execFile } from "node:child_process";
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { SecretProtection } from "../desktop.ts";

const attributes = ["application", "orvela-pos", "purpose", "secret-protection"];
const ivBytes = 12;
const tagBytes = 16;

let key: Promise<Buffer | null> | undefined;

function userKey(): Promise<Buffer | null> {
  key ??= findOrCreateKey();
  return key;
}

async function findOrCreateKey(): Promise<Buffer | null> {
  // The key ring is reached over the session bus.
  if (!process.env.DBUS_SESSION_BUS_ADDRESS) return null;
  const lookup = await runSecretTool(["lookup", ...attributes]);
  const stored = Buffer.from(lookup.stdout, "base64");
  if (stored.length === 32) return stored;
  // Only a silent exit code 1 means "not found". After any other failure the key may exist, and replacing it would make
  // every stored secret unreadable.
  if (lookup.exitCode !== 1 || lookup.stderr) return null;
  const created = randomBytes(32);
  const { exitCode } = await runSecretTool(["store", "--label=Orvela POS", ...attributes], created.toString("base64"));
  return exitCode === 0 ? created : null;
}

function runSecretTool(args: string[], input = "") {
  return new Promise<{ exitCode: number | null; stdout: string; stderr: string }>((resolve) => {
    const tool = execFile("secret-tool", args, { timeout: 30_000 }, (_, stdout, stderr) =>
      resolve({ exitCode: tool.killed ? null : tool.exitCode, stdout, stderr }),
    );
    // The tool may exit without reading its input.
    tool.stdin?.on("error", () => {}).end(input);
  });
}

export const keyringSecrets: SecretProtection = {
  isAvailable: async () => (await userKey()) !== null,
  async protect(secret) {
    const iv = randomBytes(ivBytes);
    const cipher = createCipheriv("aes-256-gcm", await requiredKey(), iv);
    const encrypted = Buffer.concat([cipher.update(secret, "utf8"), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), encrypted]);
  },
  async reveal(protectedSecret) {
    const bytes = Buffer.from(protectedSecret);
    const decipher = createDecipheriv("aes-256-gcm", await requiredKey(), bytes.subarray(0, ivBytes));
    decipher.setAuthTag(bytes.subarray(ivBytes, ivBytes + tagBytes));
    return decipher.update(bytes.subarray(ivBytes + tagBytes), undefined, "utf8") + decipher.final("utf8");
  },
};

async function requiredKey(): Promise<Buffer> {
  const found = await userKey();
  if (!found) throw new Error("The key ring of the user can't be used");
  return found;
}
