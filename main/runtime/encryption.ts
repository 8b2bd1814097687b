// Short secrets encrypted under a key file of this workstation, so that a copy of the database does not reveal them.
import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { durableRename, durableWrite, isOrdinaryFile } from "./files.ts";
import { ensureRuntimeDirectories } from "./profile.ts";

const version = "v1";
const algorithm = "aes-256-gcm";
const keyBytes = 32;
const vectorBytes = 12;
const authTagLength = 16;

/** Returns "v1", vector, tag and ciphertext, joined by colons. */
export function encryptText(text: string, key: Uint8Array): string {
  const vector = randomBytes(vectorBytes);
  const cipher = createCipheriv(algorithm, key, vector, { authTagLength });
  const encrypted = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
  return [version, ...[vector, cipher.getAuthTag(), encrypted].map((part) => part.toString("base64"))].join(":");
}

/** Throws for another version, another key, and a text that was changed. `subject` names the secret in the error. */
export function decryptText(payload: string, key: Uint8Array, subject: string): string {
  const [found, vector, tag, encrypted] = payload.split(":");
  if (found !== version || !vector || !tag || !encrypted) throw new Error(`Unsupported ${subject} cipher payload.`);
  const decipher = createDecipheriv(algorithm, key, Buffer.from(vector, "base64"), { authTagLength });
  decipher.setAuthTag(Buffer.from(tag, "base64"));
  return Buffer.concat([decipher.update(encrypted, "base64"), decipher.final()]).toString("utf8");
}

/** Creates the key on first use. */
export const loadKeyFile = (file: string): Buffer => readKey(file) ?? makeKey(file);

function readKey(file: string): Buffer | null {
  if (!isOrdinaryFile(file)) return null;
  const key = Buffer.from(readFileSync(file, "utf8").trim(), "base64");
  return key.length === keyBytes ? key : null;
}

function makeKey(file: string): Buffer {
  ensureRuntimeDirectories();
  // A damaged file may still be repaired by hand, and nothing else reveals what was encrypted under it.
  if (existsSync(file)) durableRename(file, `${file}.damaged-${randomUUID()}`);
  const key = randomBytes(keyBytes);
  durableWrite(file, key.toString("base64"), 0o600);
  return key;
}
