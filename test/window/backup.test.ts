// The backup page, end to end.
import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { storageTroubles } from "../../shared/runtime/storage-trouble.ts";
import { closeCashDay, openCashDay } from "../fixtures/cash-day.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  dialog,
  errorLine,
  expectText,
  field,
  goTo,
  heading,
  isUncovered,
  link,
  openSignedInPage,
  page,
  row,
  rows,
  waitForText,
  waitForToast,
} from "./page.ts";

let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

test("the settings offer a user who may only restore no way to create a backup", async () => {
  await openSignedInPage(shop, {
    path: "/settings",
    permissions: ["settings.read", "settings.backup.read", "backup.restore"],
  });
  // Counting doesn't wait, and a page that is still blank would also have no button. The text
  // proves that the settings are there.
  await waitForText("Créez une sauvegarde locale avant toute opération sensible.");
  expect(await button("Créer une sauvegarde").count()).toBe(0);
});

test("whoever may make backups reads on every page that the last one failed, until one succeeds", async () => {
  const fileName = "orvela-pos-backup-20260301-102030.backup";
  const message = storageTroubles.forbidden;
  // The failure is written straight into the table, without a backup being tried. The notice must
  // repeat the record's message after its own first sentence.
  getDatabaseClient().insert("BackupRecord", { path: "", fileName, status: "FAILED", message });
  await openSignedInPage(shop, {
    path: "/settings",
    size: { width: 1024, height: 600 },
    permissions: ["settings.read", "settings.backup.read", "backup.create"],
  });
  await waitForText("La dernière sauvegarde a échoué. L’utilisateur de cet ordinateur n’a pas le droit");
  // In a window of only 1024 by 600 the notice must still leave its closing button within reach.
  expect(await isUncovered(button("Fermer"))).toBe(true);
  await link("Sauvegarde").click();
  await heading("Sauvegarde et restauration").waitFor();
  // Deleting the record takes the failure away without making a backup, so the notice has to go
  // once the page reads the state again.
  getDatabaseClient().delete("BackupRecord", { fileName });
  await goTo("/settings");
  // Polled, because the notice may stay until the new state has been read.
  await expect.poll(() => page.getByText("La dernière sauvegarde a échoué.").count()).toBe(0);
});

test("a backup is made and restored, in English", async () => {
  await openSignedInPage(shop, {
    path: "/backup",
    touch: false,
    permissions: ["settings.read", "settings.backup.read", "backup.create", "backup.restore"],
  });
  await button("Créer une sauvegarde").click();
  await waitForToast("Backup créé et vérifié.");
  // The failed record of the test before had no file behind it and is deleted, so the disk holds
  // just the backup made here.
  await expectText(page.locator(".panels"), "Détectées sur le disque 1");
  // The language is changed by a request that the page knows nothing about. The event below makes
  // it read the settings again, and from there on the labels are English.
  await shop.request("settings:update", { token: shop.token, settings: { displayLanguage: "en" } });
  await page.evaluate(`dispatchEvent(new Event("orvela-pos-settings-refresh"))`);

  // An open cash day makes the service refuse the restore, which is the first answer tested here.
  await openCashDay(shop, 0);
  await button("Restore").click();
  // The trailing space must keep the button disabled: the word has to match exactly.
  await field("Type RESTORE").fill("RESTORE ");
  expect(await button("Restore, then restart").isDisabled()).toBe(true);
  await field("Type RESTORE").fill("RESTORE");
  await button("Restore, then restart").click();
  await waitForText("Close the cash day first.", dialog());

  await closeCashDay(shop);
  // The refusal left the dialog open with its word typed in, so one click is enough after the day
  // is closed.
  await button("Restore, then restart").click();
  await waitForToast("Backup restored. Restart needed.");
  await row("Restored · orvela-pos-backup-").waitFor();
  // Comparing with a list of one element also proves that no second error line is shown.
  expect(await errorLine().allInnerTexts()).toEqual([expect.stringContaining("Restart the application")]);
  // Until the restart, no backup in the table may be acted on.
  expect(await page.locator("tbody button:enabled").count()).toBe(0);
  expect((await rows().allInnerTexts()).join()).not.toContain("Unknown error");
});
