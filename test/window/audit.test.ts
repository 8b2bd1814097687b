// The audit viewer, end to end.
import { afterAll, beforeAll, expect, test } from "vitest";
import { writeAuditLog } from "../../main/access/audit/audit.ts";
import { transaction } from "../../main/database/client.ts";
import { addUser } from "../fixtures/users.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import { button, dialog, download, field, openSignedInPage, row, rows, waitForText, waitForToast } from "./page.ts";

/**
 * One shop serves the whole file, so entries written by an earlier test are still in the log for
 * the later ones.
 */
let shop: TestShop;
let storeId: string;

/**
 * No user is passed, and the viewer shows such an entry as "Système". The shippingAddress is there
 * to prove that the detail masks it.
 */
const countShelf = (entityId: string) =>
  writeAuditLog({
    storeId,
    action: "shelf.counted",
    entityType: "Shelf",
    entityId,
    after: { shippingAddress: "Cotonou" },
  });

beforeAll(async () => {
  shop = await openTestShop();
  // This user does nothing that is logged, so the last test can expect the name to be absent from
  // the user filter.
  ({ storeId } = addUser("never signed in"));
  transaction(() => {
    for (let shelf = 1; shelf <= 150; shelf++) countShelf(`S${shelf}`);
  });
});
afterAll(() => shop.close());

test("the log is filtered, read to its end without repeats, and exported as it was applied", async () => {
  await openSignedInPage(shop, { path: "/audit" });
  // nth counts from zero, so this waits for the hundredth row, the end of the first page.
  await rows().nth(99).waitFor();
  await field("Actions").fill(" shelf ");
  await button("Appliquer").click();
  await waitForText("100 / 150 lignes");
  // Written after the first page was read: the total grows to 151, while the next page brings only
  // the 50 older entries, 100 + 50 = 150.
  countShelf("late");
  // Typed without "Appliquer", so neither the next page nor the export may use it.
  await field("Actions").fill("not applied");
  await button("Charger plus").click();
  await waitForText("150 / 151 lignes");
  expect(await button("Charger plus").isDisabled()).toBe(true);

  const lines = (await download(button("Exporter CSV"))).content.toString().trim().split("\n");
  // Without the header there are 151 lines: the 150 shelves and the late one, which the export
  // reads afresh.
  expect(lines.slice(1).map((line) => line.includes("shelf.counted"))).toEqual(Array(151).fill(true));

  await row("Shelf / S150").click();
  await waitForText('"shippingAddress": "[REDACTED]"', dialog());
  await waitForText("Système", dialog());
});

test("an export that leaves out the oldest entries says so", async () => {
  transaction(() => {
    for (let shelf = 1; shelf <= 5000; shelf++) countShelf(`T${shelf}`);
  });
  await openSignedInPage(shop, { path: "/audit" });
  const { content } = await download(button("Exporter CSV"));
  // Splits only at a line feed with no carriage return before it: the header and 5,000 entries
  // give 5,001 pieces.
  expect(content.toString().split(/(?<!\r)\n/)).toHaveLength(5001);
  await waitForToast(/^Export incomplet : le fichier ne contient que les 5\s000 lignes/);
});

test("somebody who may only read the log exports nothing, and filters by the users that it names", async () => {
  await openSignedInPage(shop, { path: "/users", permissions: ["audit.read"] });
  await button("Audit logs").click();
  // isDisabled reads the state once without waiting, so the log has to be loaded first.
  await row("PIN_LOGIN_SUCCESS").first().waitFor();
  expect(await button("Exporter CSV").isDisabled()).toBe(true);
  const users = await field("Utilisateur").locator("option").allInnerTexts();
  expect(users).toContain("employee-1");
  expect(users).not.toContain("never signed in");
});
