// Passwords and PINs. Hashing takes a fifth of a second beside the event loop: do it before a transaction.
import { createHash, randomBytes } from "node:crypto";
import bcrypt from "bcrypt";

const cost = 12;

export const hashSecret = (secret: string): Promise<string> => bcrypt.hash(secret, cost);

export async function secretMatches(secret: string, hash: string | null): Promise<boolean> {
  return hash ? bcrypt.compare(secret, hash) : false;
}

/** What the page shows at every request. */
export const newSessionToken = (): string => randomBytes(32).toString("hex");

/** What the database keeps of it. */
export const hashToken = (token: string): string => createHash("sha256").update(token).digest("hex");
