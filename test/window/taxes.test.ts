// The taxes page, end to end.
import { beforeEach, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { insertTaxCategory, setTaxMode } from "../fixtures/taxes.ts";
import {
  button,
  checkbox,
  dialog,
  errorLine,
  field,
  goTo,
  holdReplies,
  openSignedInPage,
  page,
  region,
  row,
  waitForText,
  waitForToast,
} from "./page.ts";
import { addProduct, scanAll, setUpTillShop, shop } from "./till.ts";

setUpTillShop();
// Only the mode is reset between tests. Rates and categories stay, and the second test uses the
// TVA rate that the first one creates.
beforeEach(() => setTaxMode("DISABLED"));

const path = "/taxes";
/**
 * Both forms have fields called "Nom" and "Code", so these are looked up inside their region.
 */
const rates = () => region("Taux de taxe");
const categories = () => region("Catégories fiscales");
/**
 * Runs in the browser through evaluateAll(), so it can't use anything from outside its own body.
 */
const valuesOf = (fields: { value?: string }[]) => fields.map(({ value }) => value);
const storedMode = () => getDatabaseClient().get("CompanySettings", {}).taxMode;

/** The amounts of the preview from top to bottom, without their currency. */
const expectPreview = (...amounts: string[]) =>
  expect
    .poll(async () =>
      (await page.locator("aside .ledger .money").allInnerTexts()).map((text) => text.replace(/[^\d,]/g, "")),
    )
    .toEqual(amounts);

async function saveSettings() {
  await button("Enregistrer les réglages").click();
  // Waiting for this text makes sure that the save is done before a test reads the stored mode.
  await waitForText("Réglages à jour");
}

test("sets up a rate and a category, and the preview shows the cents that the till charges", async () => {
  addProduct("Savon", 999, { taxable: true });
  await openSignedInPage(shop, { path, touch: false });
  // This edit stays unsaved while the page is reloaded after each step.
  await page.getByRole("switch").check();
  await field("Nom", rates()).fill("TVA");
  // The space makes the code invalid. The rate below is wrong too: rates are kept in hundredths of
  // a percent, so 5,5 is 550, while 5,5555 has no whole number.
  await field("Code", rates()).fill("t va");
  await field("Taux (%)").fill("5,5555");
  await button("Créer le taux").click();
  await waitForText("Le code ne prend que des lettres", rates());
  await field("Code", rates()).fill("tva");
  await button("Créer le taux").click();
  await waitForText("Saisissez un taux de 0 à 100");
  await field("Taux (%)").fill("5,5");
  await button("Créer le taux").click();
  // The form is ready for one more.
  await field("Nom", rates()).and(page.locator(":focus")).waitFor();
  expect(await rates().getByRole("textbox").evaluateAll(valuesOf)).toEqual(["", "", "0,00"]);
  await field("Nom", categories()).fill("Standard");
  await field("Code", categories()).fill("std");
  await checkbox(/^TVA/).check();
  // Holds the moment when the category exists but its rates are not linked yet. The form is
  // already free for the next name by then, and "Réduit" typed in that gap must not be wiped when
  // the reply arrives.
  const release = holdReplies("taxes:assignRatesToCategory");
  await button("Créer la catégorie").click();
  await field("Nom", categories()).and(page.locator(":focus")).waitFor();
  await waitForText("Taux liés à Standard", categories());
  await page.keyboard.type("Réduit");
  release();
  await waitForToast("Catégorie créée.");
  expect(await categories().getByRole("textbox").evaluateAll(valuesOf)).toEqual(["Réduit", "", ""]);
  await button("Effacer", categories()).click();
  await button("Quitter sans enregistrer").click();
  await field("Prix d’exemple").fill("999");
  // 5,5 % of 999 is 54,945, rounded to 54,95, which makes 1053,95 in all.
  await expectPreview("999", "54,95", "1053,95");
  await button(/^Incluses dans le prix/).click();
  // With the tax inside the price, 999 / 1,055 gives 946,92 before tax and leaves 52,08 of tax.
  // The two add up to 999 again.
  await expectPreview("999", "52,08", "946,92", "999");

  await button(/^Ajoutées au prix/).click();
  await field("Catégorie fiscale par défaut").selectOption("Standard");
  await saveSettings();
  await goTo("/sales");
  await scanAll("SAVON");
  // The same price and rate as in the first preview, now charged by the till, so both have to
  // round alike.
  await expect.poll(async () => (await field("Total").innerText()).replace(/[^\d,]/g, "")).toBe("1053,95");
});

test("a rate that is ticked before anything is chosen belongs to the first category, and the next name to a new one", async () => {
  insertTaxCategory("ALIMENTS", []);
  await openSignedInPage(shop, { path });
  // No category is chosen yet, so the tick has to land on the first in the list, which is ALIMENTS
  // here.
  await checkbox(/^TVA/).check();
  await button("Enregistrer les taux liés").click();
  await categories().getByRole("listitem").filter({ hasText: "ALIMENTS" }).getByText("TVA 5,5").waitFor();
  await field("Nom", categories()).fill("Livres");
  // Typing a name turns the panel from the category just saved to a new one, so the next ticks
  // can't change ALIMENTS by mistake.
  await waitForText("Taux liés à Nouvelle catégorie", categories());
});

test("remembers the mode while taxes are off, and follows what a deactivation changes", async () => {
  insertTaxCategory("LUXE", [{ name: "Accise", code: "ACCISE", rateBps: 1000 }]);
  setTaxMode("INCLUDED", "LUXE");
  await openSignedInPage(shop, { path });
  await page.getByRole("switch").uncheck();
  await saveSettings();
  expect(storedMode()).toBe("DISABLED");
  await page.getByRole("switch").check();
  await saveSettings();
  // Switching taxes on again brings back INCLUDED, the mode from before, although DISABLED was
  // saved in between.
  expect(storedMode()).toBe("INCLUDED");

  // Another till deactivates the category that was just chosen here.
  insertTaxCategory("SOLDE", []);
  await openSignedInPage(shop, { path });
  await field("Catégorie fiscale par défaut").selectOption("SOLDE");
  // The open page still offers SOLDE. The save is refused, and the choice then falls back to no
  // category instead of keeping one that can't be saved.
  getDatabaseClient().updateOne("TaxCategory", { id: "SOLDE" }, { active: false });
  await button("Enregistrer les réglages").click();
  await waitForText("doit être active", errorLine());
  await expect
    .poll(() => field("Catégorie fiscale par défaut").locator("option:checked").innerText())
    .toBe("Aucune catégorie");

  const luxury = categories().getByRole("listitem").filter({ hasText: "LUXE" });
  await button("Modifier", luxury).click();
  // This tick is removed but not saved. Deactivating the rate makes the page load its lists again,
  // and that must not put the stored tick back.
  await checkbox(/^Accise/).uncheck();
  // Opens the rate in the form, so the empty name below shows that the deactivation also ended the
  // editing.
  await button("Modifier", row("Accise")).click();
  await button("Désactiver", row("Accise")).click();
  await button("Désactiver", dialog()).click();
  await waitForToast("Taux désactivé.");
  await checkbox(/^Accise.*inactif/).waitFor();
  expect([await field("Nom", rates()).inputValue(), await checkbox(/^Accise/).isChecked()]).toEqual(["", false]);
  await expectPreview("100", "100", "100");

  // LUXE is still the stored default, because the change to SOLDE was refused. Deactivating it has
  // to clear the default both in the list and in the settings form.
  await checkbox(/^Catégorie active/).uncheck();
  await button("Mettre à jour la catégorie").click();
  await button("Désactiver", dialog()).click();
  // Without the category that was its default, the form holds nothing unsaved.
  await expect.poll(() => button("Enregistrer les réglages").isDisabled()).toBe(true);
  expect(await luxury.getByText("Par défaut").count()).toBe(0);
});

test("missing permissions disable the controls, or close the page", async () => {
  // Reading alone shows the page with its controls disabled; without taxes.read, as in the second
  // half, the page itself is refused.
  await openSignedInPage(shop, { path, permissions: ["taxes.read"] });
  for (const control of [page.getByRole("switch"), field("Taux (%)"), button("Créer la catégorie")]) {
    expect(await control.isDisabled()).toBe(true);
  }
  await openSignedInPage(shop, { path, permissions: ["sales.read"] });
  await waitForText("Accès refusé");
});
