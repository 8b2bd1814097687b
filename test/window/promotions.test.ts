// Promotions, campaigns and coupons, end to end.
import { beforeEach, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { printedBy, resetPrinters } from "../fixtures/printers.ts";
import { addPromotion } from "../fixtures/promotion-form.ts";
import {
  button,
  checkbox,
  dialog,
  download,
  errorLine,
  field,
  goTo,
  group,
  holdReplies,
  isUncovered,
  openSignedInPage,
  page,
  refuseRequests,
  row,
  rows,
  searchField,
  waitForText,
  waitForToast,
} from "./page.ts";
import { expectAmount, lastSale, pay, scanAll, setUpTillShop, shop, startNewSale, takeCash, tool } from "./till.ts";

setUpTillShop();
// The empty filter matches all promotions. Archiving them and emptying the printers lets a test
// count rows and printed documents without those of the tests before it.
beforeEach(() => {
  getDatabaseClient().update("Promotion", {}, { status: "ARCHIVED", active: false });
  resetPrinters(shop.desktop);
});

const path = "/promotions";
/**
 * The group is needed because a row in the list can have a button Codes as well.
 */
const tab = (name: string) => button(name, group("Promotions"));

/**
 * Makes a promotion that needs a code, and then a campaign for it, by way of the service and not
 * the page. The answer holds the new codes in clear, which the page shows masked later on.
 */
async function addCampaign(name: string, quantity: number) {
  const { id: promotionId } = await addPromotion(shop, { name: `Offre ${name}`, triggerType: "CODE" });
  const batch = { promotionId, name, quantity, expiresAt: "2099-01-01T00:00:00.000Z" };
  return shop.request("promotion-codes:generate-batch", { token: shop.token, batch });
}

/**
 * Expects the till to be open with an empty ticket. The total of 1000 is awaited before the code
 * is entered, so that a discount is measured against a known price.
 */
async function enterCodeAtTill(code: string) {
  await scanAll("RIZ");
  await expectAmount("Total", 1000);
  await tool("Remises & promos").click();
  await field("Code promo").fill(code);
  await field("Code promo").press("Enter");
}

test("the code of a generated coupon lowers a ticket once, and is refused the second time", async () => {
  await addPromotion(shop, {
    name: "Bienvenue",
    triggerType: "CODE",
    discountType: "FIXED_AMOUNT",
    discountValue: "200",
  });
  await openSignedInPage(shop, { path, touch: false });
  await button("Codes", row("Bienvenue")).click();
  await field("Nom campagne").fill("Marché");
  await field("Préfixe").fill("ete");
  // One more than the 100 coupons that fit into a document, so the printing below has to make two
  // documents.
  await field("Quantité").fill("101");
  // The date is in the past and the promotion is left out, so the form has two faults. It names
  // the missing promotion first, and the date once that is corrected.
  await field("Expiration").fill("2001-01-01T20:00");
  await field("Promotion liée").selectOption("");
  await button("Générer les codes").click();
  await waitForText("Promotion liée est obligatoire.", dialog());
  await field("Promotion liée").selectOption("Bienvenue");
  await button("Générer les codes").click();
  await waitForText("La date d’expiration doit être dans le futur.", dialog());
  await field("Expiration").fill("2099-01-01T20:00");
  await button("Générer les codes").click();
  await waitForToast("101 codes générés.");

  const csv = await download(button("Exporter CSV immédiat"));
  const release = holdReplies("printer:printPromotionCoupons");
  // The double click must print once. While the reply is held, the buttons for single coupons have
  // to be locked too.
  await button("Imprimer tous").dblclick();
  expect(
    await button(/^Imprimer le coupon ETE/)
      .first()
      .isDisabled(),
  ).toBe(true);
  release();
  await waitForToast("Coupon envoyé au service d’impression.");
  // The second coupon is taken, counting from 0.
  await button(/^Voir le coupon ETE/)
    .nth(1)
    .click();
  const code = await dialog("Coupons · Marché").locator("code").innerText();
  expect(csv.content.toString().split("\n")[2]).toContain(code);
  // One document holds 100 coupons.
  expect(printedBy(shop.desktop).map(({ html }) => html.includes(code))).toEqual([true, false]);
  const image = await download(button("Télécharger PNG"));
  expect(image.name).toBe(`coupon-${code.toLowerCase()}.png`);
  // In a PNG the width is stored at byte 16 and the height at byte 20, both as big-endian 32-bit
  // numbers.
  expect([image.content.readUInt32BE(16), image.content.readUInt32BE(20)]).toEqual([1880, 1120]);

  await goTo("/sales");
  await enterCodeAtTill(code);
  await expectAmount("Total", 800);
  await takeCash(800);
  await pay();
  await startNewSale();
  // 1000 less the fixed 200 gives 800, which is stored as 80000 cents.
  expect(lastSale().totalCents).toBe(80_000);
  // The same code goes on a second ticket. It is refused there, and the total stays at 1000.
  await enterCodeAtTill(code);
  await waitForText("Code promo déjà utilisé.");
  await expectAmount("Total", 1000);
});

test("makes a promotion on a product, shows its price, and names its target when it is edited", async () => {
  await openSignedInPage(shop, { path });
  await button("Nouvelle promotion").click();
  await button("Créer la promotion").click();
  await waitForText("Le nom de la promotion est obligatoire.", dialog());
  await field("Nom de la promotion").fill("Semaine du riz");
  await field("Statut").selectOption("Active");
  // This value is out of range from the start, but the form complains about the target and the end
  // date first. The message about it is expected further down.
  await field("Valeur (%)").fill("150");
  // A start in the past makes the promotion count from the moment it is saved, so that its price
  // can be checked at once.
  await field("Début").fill("2020-01-01T08:00");
  await field("Portée").selectOption("Produit spécifique");
  await button("Créer la promotion").click();
  await waitForText(
    "Sélectionnez au moins un produit ciblé",
    dialog().getByRole("region", { name: "Produits ciblés" }),
  );
  await field("Rechercher").fill("riz");
  await checkbox(/^Riz/).check();
  // Enter in this search must leave the form open and the ticked product chosen, since the end
  // date is still to be given.
  await field("Rechercher").press("Enter");
  // A day without its time must not be saved as "no end".
  await field("Fin").pressSequentially("0101");
  await button("Créer la promotion").click();
  await waitForText("La date de fin est invalide.", dialog());
  await field("Fin").fill("2099-01-01T08:00");
  await button("Créer la promotion").click();
  // The message is looked for inside the box of the field itself, where it has to appear.
  await waitForText("entre 0 et 100", page.locator(".field", { has: field("Valeur (%)") }));
  await field("Valeur (%)").fill("12,5");
  await button("Créer la promotion").click();
  await waitForText("12,5 %", row("Semaine du riz"));

  await button("Voir les cibles de Semaine du riz").click();
  // 12,5 % of 1000 is 125, which leaves 875. The \s also matches the no-break space that may stand
  // before the currency.
  await field(/^Prix promo : 875\sF/, dialog()).waitFor();
  await page.keyboard.press("Escape");
  await button("Modifier", row("Semaine du riz")).click();
  // The button shows that the form has loaded the name of the target and not just its id.
  await button("Retirer Riz").waitFor();
  await field("Statut").selectOption("En pause");
  await button("Enregistrer").click();
  // It stays in sight, though the page lists active promotions at first.
  await button("Activer", row("Semaine du riz")).click();
  await button("Confirmer").click();
  await waitForText("Active", row("Semaine du riz"));

  // The refusal reads like that of an application whose running process does not know the request.
  // The page answers it with the advice to close and restart, and a retry works once the refusal
  // is lifted.
  const stopRefusing = refuseRequests(
    "promotions:list-active-prices",
    "No handler registered for 'promotions:list-active-prices'",
  );
  await tab("Produits en promotion").click();
  await waitForText("Fermez puis relancez");
  stopRefusing();
  await button("Réessayer").click();
  await waitForText(/^-12,5\s%$/);
  // Oil has no promotion, so the search has to say so and not show an empty table.
  await searchField().fill("huile");
  await waitForText("Aucun article en promotion ne correspond à la recherche.");
});

test("an expired promotion is listed as such but can be paused, which fails while the list can't be reloaded", async () => {
  // Noon in UTC keeps the date on the 1st of January in nearly all time zones, which the message
  // about the end relies on.
  await addPromotion(shop, { name: "Rentrée", endsAt: "2021-01-01T12:00:00.000Z" });
  await addPromotion(shop, { name: "Toute l’année" });
  await openSignedInPage(shop, { path, permissions: ["promotions.read", "promotions.update"] });
  await row("Toute l’année").waitFor();
  // One row means that the expired promotion is left out at first. Archiving needs a permission
  // this user lacks, and that must not show up as an error of the page.
  expect([await rows().count(), await button("Archiver").count(), await errorLine().count()]).toEqual([1, 0, 0]);
  await button("Filtres (1)").click();
  await field("Statut").selectOption("Expirées");
  await button("Pause", row("Rentrée")).click();

  // What is refused here is the list of campaigns, not the pause. The failure has to appear in the
  // dialog, which stays open so that the same button can be pressed again.
  const stopRefusing = refuseRequests("promotion-codes:list-batches", "FORBIDDEN: Refusé.");
  await button("Confirmer").click();
  await waitForText("Permission insuffisante.", dialog("Mettre cette promotion en pause ?"));
  stopRefusing();
  await button("Confirmer").click();
  await waitForToast("Mise en pause effectuée.");
  // A promotion that has run out can't simply be made active again: the dialog names the day on
  // which it ended.
  await button("Activer", row("Rentrée")).click();
  await waitForText("s’est terminée le 1 janv. 2021", dialog());
  await page.keyboard.press("Escape");

  // The categories need a permission of their own.
  await button("Modifier", row("Rentrée")).click();
  await field("Portée").selectOption("Catégorie");
  await waitForText("Permission insuffisante.", dialog("Modifier la promotion"));
});

test("a stored code is revealed anew for each use, and its campaign is exported masked", async () => {
  // With 101 codes, the last one lies behind the first page of the campaign, which is why the test
  // goes on to the next page below.
  const { generatedCodes } = await addCampaign("Foire", 101);
  const { code = "", codeMasked = "" } = generatedCodes.at(-1) ?? {};
  await openSignedInPage(shop, { path });
  await tab("Campagnes").click();
  const csv = (await download(button("Exporter", row("Foire")))).content.toString();
  // The stored campaign is exported with its masked codes. The export right after generating held
  // them in clear.
  expect([csv.includes(codeMasked), csv.includes(code)]).toEqual([true, false]);
  await button("Détail", row("Foire")).click();
  await button("Suivant").click();
  await button(`Imprimer le coupon ${codeMasked}`).click();
  await waitForToast("Coupon envoyé au service d’impression.");
  await button(`Voir le coupon ${codeMasked}`).click();
  await waitForText(code, dialog(`Coupon · ${codeMasked}`));
  // Printing and viewing have each fetched the code in clear, and each has left an entry in the
  // audit log. A code kept from the first use would leave a single one.
  expect(getDatabaseClient().count("AuditLog", { action: "promotionCodes.revealed" })).toBe(2);
  await page.keyboard.press("Escape");

  await tab("Campagnes").click();
  await button("Archiver", row("Foire")).click();
  await button("Confirmer").click();
  await tab("Codes").click();
  await waitForText("La caisse refuse les codes dont le statut est « Archivée ».");
});

test("the first list shows a promotion to come with its start, and all its buttons, also where it is narrow", async () => {
  // Months count from 0 in this constructor, so this is the 1st of February at local midnight,
  // shown as 01/02/2099.
  await addPromotion(shop, { name: "Carnaval", triggerType: "CODE", startsAt: new Date(2099, 1, 1).toISOString() });
  await openSignedInPage(shop, { path, touch: true, size: { width: 1024, height: 600 } });
  await waitForText("01/02/2099", row("Carnaval"));
  // Being in the table is not enough: in a window of 1024 by 600 the last button could lie under
  // something else or outside the visible part.
  expect(await isUncovered(button("Archiver", row("Carnaval")))).toBe(true);
});

test("somebody who may only read can neither change a promotion nor get at a code", async () => {
  // The campaign is made with the token of the shop, since the user who signs in next may not
  // create one.
  await addCampaign("Noël", 1);
  await openSignedInPage(shop, { path, permissions: ["promotions.read"] });
  await button("Voir", row("Offre Noël")).click();
  expect(await field("Nom de la promotion", dialog("Détail promotion")).isDisabled()).toBe(true);
  expect(await button("Enregistrer").count()).toBe(0);
  await page.keyboard.press("Escape");
  await tab("Codes").click();
  // The title and the disabled state are asked of the same button. A hint on a button that still
  // works would not count.
  await expect
    .poll(() => page.getByTitle("Permission requise pour révéler").and(page.locator(":disabled")).count())
    .toBe(3);
});
