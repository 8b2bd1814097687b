// People for the tests of signing in.
import { hashSync } from "bcrypt";
import type { Row } from "../../schema/tables.ts";
import { getDatabaseClient } from "../database/client.ts";

// A hash of the usual cost takes a fifth of a second.
const quickHash = (secret: string) => hashSync(secret, 4);

export const password = "Grand marché 7";
export const pin = "1357";
const hashes = { passwordHash: quickHash(password), pinHash: quickHash(pin) };

export function addUser(username: string, fields: Partial<Row<"User">> = {}): Row<"User"> {
  const db = getDatabaseClient();
  const { storeId } = db.get("User", { isRootSuperAdmin: true });
  return db.insert("User", { storeId, username, fullName: username, ...hashes, ...fields });
}

/** What the journal holds about somebody since they were added: actions and metadata, oldest first. */
export function journalOf({ id }: Row<"User">): [action: string, metadata: unknown][] {
  return getDatabaseClient()
    .many("AuditLog", { entityId: id }, { orderBy: { id: "asc" } })
    .map(({ action, metadata }) => [action, metadata && JSON.parse(metadata)]);
}
