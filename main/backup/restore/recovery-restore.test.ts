/*
 * Takes one shop through a whole recovery by way of its request channels: a backup is made, the
 * live database file is overwritten, and the backup is restored with no session token. Each step
 * relies on the state the one before it left, so their order matters.
 */
import { writeFileSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openTestShop, type TestShop } from "../../../test/shop.ts";
import { disconnectDatabaseClient, getDatabaseClient } from "../../database/client.ts";
import { getDatabasePath } from "../../runtime/profile.ts";
import { enterBackupRecoveryMode } from "../../runtime/restore-state.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("recovery mode brings a package back over a damaged database, without a session", async () => {
  getDatabaseClient().update("Store", {}, { name: "Chez Ana" });
  const { id } = await shop.request("backup:create", { token: shop.token });
  await expect(shop.request("backup:recoveryList")).rejects.toThrow("BACKUP_RECOVERY_INACTIVE: ");
  // The connection is closed first, so that the client no longer holds the file that is about to
  // be overwritten.
  await disconnectDatabaseClient();
  // These 7000 bytes have no SQLite header, so the live file no longer counts as a database.
  writeFileSync(getDatabasePath(), "damaged".repeat(1000));

  enterBackupRecoveryMode("La base ne s’ouvre pas.");
  await expect(shop.request("backup:list", { token: shop.token })).rejects.toThrow("APP_RECOVERY_MODE: ");
  const [found] = await shop.request("backup:recoveryList");
  const request = { backupId: found?.id, confirmationText: "RESTAURER" };
  const restore = (dataLossConfirmationText: string) =>
    shop.requestUnchecked("backup:recoveryRestore", { ...request, dataLossConfirmationText });
  // The first phrase is right here, so the refusal comes from the second one alone.
  await expect(restore("OUI")).rejects.toThrow("BACKUP_CONFIRMATION_REQUIRED: ");
  expect(await restore("JE COMPRENDS QUE DES DONNÉES RÉCENTES PEUVENT ÊTRE PERDUES")).toMatchObject({
    id,
    restartRequired: true,
  });

  expect(getDatabaseClient().many("Store")[0]?.name).toBe("Chez Ana");
  expect(await shop.request("backup:status")).toEqual({
    restartRequiredAfterRestore: true,
    recoveryMode: false,
    recoveryReason: null,
  });
});
