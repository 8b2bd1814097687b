// What a history does inside the process of a till.
import { getDatabaseClient } from "../../main/database/client.ts";
import { ensureLocalSettings, updateLocalSettings } from "../../main/sync/connection/settings.ts";
import { applyBootstrapInboxEvents } from "../../main/sync/inbox/bootstrap.ts";
import { persistCloudEvents } from "../../main/sync/inbox/persist.ts";
import { hydrateCloudImageAssets } from "../../main/sync/media/asset-download.ts";
import { distrustMarks } from "../../main/sync/outgoing/marks.ts";
import { noteAllRecords } from "../../main/sync/outgoing/materialize.ts";
import { probeScheduledCloudSync } from "../../main/sync/run/probe.ts";
import { syncNowFromScheduler } from "../../main/sync/run/sync-run.ts";
import { allPermissionKeys } from "../../shared/access/permission-catalog.ts";
import type { JournalEvent } from "../cloud/store.ts";
import { insertCustomer } from "../fixtures/customers.ts";
import { configurePeripherals } from "../fixtures/printers.ts";
import { insertProduct } from "../fixtures/products.ts";
import { addUserWith, giveRootCredentials, openSession } from "../fixtures/users.ts";

/** Every till is worked by a user of its own, who may do everything. */
export function setUpShop(usernames: readonly string[]): void {
  giveRootCredentials();
  for (const username of [...usernames, "manager"]) addUserWith(username, allPermissionKeys);
  openDrawerAfterSales();
  // Nearly a chunk of each, so that the collections grow into a second one.
  for (let count = 0; count < 95; count++) {
    insertCustomer({ active: false });
    insertProduct({ kind: "SERVICE" });
  }
}

const openDrawerAfterSales = () => configurePeripherals(null, { cashDrawer: { autoOpenAfterCashSale: true } });

/** Starts from the shop's data instead of its own first-run data, as a till does that is enrolled. */
export async function joinShop(journal: readonly JournalEvent[]): Promise<void> {
  const db = getDatabaseClient();
  const { id } = db.get("User", { isRootSuperAdmin: true });
  db.update("User", { id }, { username: `admin-${id.slice(-8)}` });
  const settings = updateLocalSettings({ bootstrapState: "APPLYING" });
  const events = journal.map((event) => ({ ...event }));
  await hydrateCloudImageAssets(settings, events, (items) => persistCloudEvents(settings, items, { strict: true }));
  await applyBootstrapInboxEvents(settings);
  openDrawerAfterSales();
  await noteAllRecords();
  const revision = String(journal.length);
  const position = { pullCursor: revision, appliedRevision: revision, checkpointBaselineRevision: revision };
  updateLocalSettings({ ...position, bootstrapState: "COMPLETE" });
}

export const signIn = (username: string): string => openSession(getDatabaseClient().get("User", { username }).id);

/** Runs only if the scheduler would, and as it would. Null means that it found nothing to do. */
export async function tick() {
  const { shouldSync, materializeSnapshots } = await probeScheduledCloudSync(ensureLocalSettings(), true);
  return shouldSync ? syncNowFromScheduler({ materializeSnapshots }) : null;
}

export function runFullPass() {
  distrustMarks();
  return syncNowFromScheduler();
}
