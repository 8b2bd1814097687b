/*
 * Adds a storekeeper role with its permissions, then the team, and for each member with a role one
 * sign-in a day going back from yesterday. The manager and cashier roles aren't created here, so
 * they must exist already. Tickets picks its cashiers by those two roles.
 */
import { getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import { now } from "../../main/runtime/clock.ts";
import { dayMs } from "../../shared/days.ts";
import type { Filling } from "./filling.ts";

const team = [
  ["koffi", "Koffi Adjovi", "MANAGER"],
  ["brenda", "Brenda Houngbédji", "CASHIER"],
  ["moussa", "Moussa Traoré", "CASHIER"],
  ["ines", "Inês da Silva", "Magasinier"],
  ["paul", "Paul Dossou", null],
] as const;

const storekeeperKeys = ["products.read", "stock.read", "stock.receive", "stock.movements.read", "suppliers.read"];

/** Creates the shop's staff, without passwords, and their daily sign-ins in the audit log. */
export function fillUsers({ size, store, user: root }: Filling): void {
  const db = getDatabaseClient();
  const storekeeper = db.insert("Role", { name: "Magasinier", description: "Réception et rayons" });
  for (const { id } of db.many("Permission", { key: is({ in: storekeeperKeys }) })) {
    db.insert("RolePermission", { roleId: storekeeper.id, permissionId: id });
  }
  const morning = new Date(now());
  morning.setHours(7, 45, 0, 0);
  team.forEach(([username, fullName, roleName], index) => {
    // Sign-ins are 7 minutes apart: 7:45 for the first member, 7:52 for the second, 7:59 for the
    // third. Without a role there is no sign-in, and the account is inactive.
    const lastLoginAt = roleName ? new Date(morning.getTime() - dayMs + index * 420_000) : null;
    const role = roleName && db.get("Role", { name: roleName });
    const person = db.insert("User", {
      storeId: store.id,
      username,
      fullName,
      roleId: role ? role.id : null,
      active: role !== null,
      lastLoginAt,
      createdByUserId: root.id,
    });
    // Day 0 is the last login itself. With 30 days the oldest entry is 29 days before it. A null
    // lastLoginAt ends the loop at once.
    for (let day = 0; lastLoginAt && day < size.days; day++) {
      db.insert("AuditLog", {
        storeId: store.id,
        userId: person.id,
        action: "PIN_LOGIN_SUCCESS",
        entityType: "User",
        entityId: person.id,
        metadata: JSON.stringify({ username }),
        createdAt: new Date(lastLoginAt.getTime() - day * dayMs),
      });
    }
  });
}
