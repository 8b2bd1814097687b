// Hashes passwords and PINs. A hash takes about 200 ms off the event loop, so compute it before a transaction.
import { createHash, randomBytes } from "node:crypto";
import bcrypt from "bcrypt";

const cost = 12;

export const hashSecret = (secret: string): Promise<string> => bcrypt.hash(secret, cost);

export async function secretMatches(secret: string, hash: string | null): Promise<boolean> {
  return hash ? bcrypt.compare(secret, hash) : false;
}

/** The session token, which the page sends with every request. */
export const newSessionToken = (): string => randomBytes(32).toString("hex");

/** The database stores only this hash of a session token. */
export const hashToken = (token: string): string => createHash("sha256").update(token).digest("hex");
