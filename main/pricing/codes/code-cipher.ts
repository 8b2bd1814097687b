// A promotion code as it is stored for revealing it later: "v1", vector, tag and ciphertext, joined by colons.
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

const version = "v1";
const algorithm = "aes-256-gcm";
const vectorBytes = 12;
const authTagLength = 16;

export function encryptPromotionCode(code: string, key: Uint8Array): string {
  const vector = randomBytes(vectorBytes);
  const cipher = createCipheriv(algorithm, key, vector, { authTagLength });
  const encrypted = Buffer.concat([cipher.update(code, "utf8"), cipher.final()]);
  return [version, ...[vector, cipher.getAuthTag(), encrypted].map((part) => part.toString("base64"))].join(":");
}

/** Throws for another version, another key, and a text that was changed. */
export function decryptPromotionCode(payload: string, key: Uint8Array): string {
  const [found, vector, tag, encrypted] = payload.split(":");
  if (found !== version || !vector || !tag || !encrypted) throw new Error("Unsupported promotion code cipher payload.");
  const decipher = createDecipheriv(algorithm, key, Buffer.from(vector, "base64"), { authTagLength });
  decipher.setAuthTag(Buffer.from(tag, "base64"));
  return Buffer.concat([decipher.update(encrypted, "base64"), decipher.final()]).toString("utf8");
}
