/*
 * Pictures the cloud console, the activation codes and the devices, against a cloud server that
 * runs only for this area. Its prepare function connects the till, then brings about one case of
 * each kind that the screens show: other devices, a code, a conflict and a change set aside.
 * Everything has to be in place before automatic synchronisation is switched off at its end.
 */
import { getDatabaseClient } from "../../../main/database/client.ts";
import { startTestCloud } from "../../../test/cloud/cloud.ts";
import { connectTill } from "../../../test/cloud/connect.ts";
import { makeSupplierConflict } from "../../../test/cloud/supplier-conflict.ts";
import { insertOutboxRow } from "../../../test/fixtures/sync-rows.ts";
import type { TestShop } from "../../../test/shop.ts";
import { press, type Screen } from "../screen.ts";

const tab = (position: number) => `.tabs button:nth-child(${position})`;
const view = (position: number) => `.segmented button:nth-child(${position})`;
const inConsole = (name: string, ...selectors: string[]): Screen => ({
  name: `cloud-${name}`,
  path: "/api-cloud",
  act: press(...selectors),
});
/**
 * The devices have no page of their own: they are the sixth tab of the users page.
 */
const inDevices = (name: string, ...selectors: string[]): Screen => ({
  name: `cloud-${name}`,
  path: "/users",
  act: press(tab(6), ...selectors),
});
/**
 * The second row must be a device that is not revoked, with both buttons. The order in which
 * prepare adds the devices matters for this.
 */
const secondDevice = (button: number) => `tbody tr:nth-child(2) .button:nth-child(${button})`;

export async function prepare({ request }: TestShop, token: string) {
  const cloud = await startTestCloud();
  (await connectTill(cloud, ["syncSuppliers"])).name = "Caisse principale";
  const capabilities = ["sync:read", "sync:write:operations", "sync:write:administration"];
  cloud.store.addDevice({ name: "Caisse de l’entrée", capabilities, appliedRevision: "12" });
  cloud.store.addDevice({ isRevoked: true });

  const users = await request("stores:referenceUsers", { token });
  // A code is made for a user who is active and has a role, and the first such user will do.
  const userId = users.find(({ active, roleId }) => active && roleId)?.id ?? "";
  await request("activationCodes:generate", { token, input: { userId } });
  await makeSupplierConflict({ request, token }, cloud);
  // Written straight into the table, because a row in this state would otherwise need a
  // synchronisation that really fails.
  insertOutboxRow({
    status: "QUARANTINED",
    failureClass: "VALIDATION",
    retryCount: 3,
    lastError: "Données de synchronisation invalides: name.",
  });
  // No run may start by itself and change what the screenshots show.
  getDatabaseClient().update("CloudConnectionSettings", {}, { autoSyncEnabled: false });
  // The caller runs this after the last picture, so the server answers for as long as pages are
  // open.
  return cloud.stop;
}

export const screens: readonly Screen[] = [
  { name: "cloud-overview", path: "/api-cloud" },
  inConsole("connection", tab(2), "summary", "[name=storeId]"),
  inConsole("modules", tab(3)),
  inConsole("outbox", tab(4)),
  inConsole("details", tab(4), "tbody [aria-haspopup]"),
  inConsole("conflicts", tab(4), view(3)),
  inConsole("log", tab(4), view(4)),
  inConsole("export", tab(4), view(5)),
  { name: "cloud-codes", path: "/stores" },
  inDevices("devices"),
  inDevices("device", secondDevice(1)),
  inDevices("capabilities", secondDevice(2)),
  inDevices("capabilities-review", secondDevice(2), ".modal footer .primary"),
  inDevices("records", view(2)),
];
