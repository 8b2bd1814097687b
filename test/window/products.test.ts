// The catalog, walked as the owner of a shop would go.
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { fillShop } from "../../scripts/fill-shop.ts";
import { password, pin } from "../fixtures/users.ts";
import { openBrowser, openInterface } from "../interface.ts";
import { openTestShop, type TestShop } from "../shop.ts";

let shop: TestShop;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  shop = await openTestShop();
  const owner = { fullName: "Awa Kossou", username: "awa", password, confirmPassword: password, pin };
  await shop.request("auth:completeInitialSetup", owner);
  await fillShop({ products: 80, customers: 2, movements: 120, sales: 10, days: 2 });
  browser = await openBrowser();
  page = await openInterface(browser, shop.desktop);
  page.setDefaultTimeout(15_000);
  await field("Utilisateur").fill("awa");
  await field("PIN").fill(pin);
  await button("Connexion PIN").click();
});
afterAll(async () => {
  await browser?.close();
  await shop?.close();
});
beforeEach(async () => {
  await page.getByRole("link", { name: "Tableau de bord" }).click();
  await search().waitFor({ state: "detached" });
  await page.getByRole("link", { name: "Produits" }).click();
  await rows().first().waitFor();
});

const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByLabel(name, { exact: true });
const search = () => page.getByRole("searchbox");
const rows = () => page.locator("tbody tr[tabindex]");
const row = (name: string) => rows().filter({ hasText: name });
const opened = () => page.locator(".detail h2");
const toast = (text: string) => page.getByRole("status").getByText(text).first().waitFor();
const picture = { name: "riz.png", mimeType: "image/png", buffer: Buffer.from("a picture") };
const find = async (text: string) => {
  await search().fill(text);
  await expect.poll(() => rows().count()).toBe(1);
};

test("finds a product by name, code and filter, and changes what it costs", async () => {
  await find("riz parfumé 5");
  expect(await opened().count()).toBe(0);
  await search().selectText();
  for (const [code, name] of [
    ["6180000000690", "Beurre 200 g"],
    ["art-00011", "Huile végétale 1 L"],
  ]) {
    await page.keyboard.type(`${code}\n`);
    await expect.poll(() => opened().allInnerTexts()).toEqual([name]);
  }

  await search().fill("");
  await button("Filtres").click();
  await page
    .getByRole("button", { name: /^Catégorie/ })
    .first()
    .click();
  await page.getByPlaceholder("Rechercher une catégorie").fill("bois");
  await page.getByRole("tree").getByText("Boissons").click();
  await expect.poll(() => page.evaluate("location.hash")).toContain("categoryId=");
  await row("Eau minérale 50 cl").click();

  await field("Prix vente").fill("1 2,3,4");
  await button("Sauvegarder les informations").click();
  await page.getByText("Prix vente doit être un montant valide.").waitFor();
  expect(await page.locator(":focus").getAttribute("name")).toBe("salePrice");
  await field("Prix vente").fill("1 275,50");
  await field("Régime fiscal").selectOption("Exonéré");
  await page.getByLabel("Choisir une image").setInputFiles(picture);
  await page.keyboard.press("Enter");
  await toast("Produit sauvegardé.");
  await expect.poll(() => row("Eau minérale 50 cl").innerText()).toMatch(/1.276/);
  expect(await field("Prix vente").inputValue()).toBe("1 275,50");
  const saved = getDatabaseClient().get("Product", { name: "Eau minérale 50 cl" }, { with: { taxCategory: true } });
  expect(saved).toMatchObject({ salePriceCents: 127550, taxCategory: { name: "Exonéré" } });
  expect(saved.imagePath).toContain(".png");
});

test("adds a variant and sees its stock come in", async () => {
  await find("sandales");
  await row("Sandales").click();
  await button("Variantes").click();
  await field("Nom variante").fill("46");
  await field("Code-barres").pressSequentially("6190000000469\n");
  await field("Stock initial").fill("5");
  await button("Ajouter la variante").click();
  await toast("Variante ajoutée.");
  await row("5 variante(s)").waitFor();
  expect(await field("Nom variante").inputValue()).toBe("");
  await button("Historique").click();
  await page.getByText("Stock initial variante").waitFor();
  await page.getByText("+5", { exact: true }).waitFor();
});

test("creates a product with variants, the last of them not even added", async () => {
  await button("Nouveau produit").click();
  await field("Nom du produit").fill("Pagne");
  await button("Créer le produit").click();
  await page.getByText("Sélectionnez le régime fiscal du produit.").waitFor();
  await field("Régime fiscal").selectOption("Aucune taxe — produit non taxable");
  await button("Générer").click();
  await field("Prix vente").fill("4500");
  await button("Ajouter taille / couleur").click();
  await field("Nom de la variante").fill("Bleu");
  await button("Ajouter cette déclinaison").click();
  await page.getByText("Géré par variantes").waitFor();
  await button("Ajouter taille / couleur").click();
  await field("Nom de la variante").fill("Rouge");
  await button("Créer le produit").click();
  await toast("Produit créé.");
  await find("pagne");
  expect(await row("Pagne").innerText()).toContain("2 variante(s)");
});

/** From now on. */
const answerLate = (method: string) =>
  page.evaluate(`{
    const answer = orvelaPOS.products.${method};
    orvelaPOS.products.${method} = async (wanted) => {
      await new Promise((resolve) => setTimeout(resolve, 300));
      return answer(wanted);
    }
  }`);

test("a filter pressed while a search is being typed counts, and the keyboard stays where it was", async () => {
  await button("Filtres").click();
  await search().pressSequentially("riz");
  await button("Inactifs").click();
  await expect.poll(() => rows().count()).toBe(0);
  await button("Tous").click();
  await search().fill("");
  await page.getByText("Page 1 / 4", { exact: true }).waitFor();
  await button("Suivant").press("Enter");
  await page.getByText("Page 2 / 4", { exact: true }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByText("Page 3 / 4", { exact: true }).waitFor();
});

test("whoever leaves while a product is being created is not called back", async () => {
  await answerLate("save");
  await button("Nouveau produit").click();
  await field("Nom du produit").fill("Tapis");
  await field("Régime fiscal").selectOption("Aucune taxe — produit non taxable");
  await button("Créer le produit").click();
  await page.getByRole("link", { name: "Clients" }).click();
  await toast("Produit créé.");
  expect(await page.evaluate("location.hash")).toBe("#/customers");
});

test("what was opened while a code was looked up stays open", async () => {
  await answerLate("listPage");
  await rows().nth(1).click();
  const name = await opened().innerText();
  await search().fill("6180000000690");
  await search().press("Enter");
  await rows().nth(2).click();
  const newest = await opened().innerText();
  expect(newest).not.toBe(name);
  await expect.poll(() => rows().count()).toBe(1);
  expect(await opened().allInnerTexts()).not.toContain("Beurre 200 g");
  await search().fill("");
  await expect.poll(() => opened().allInnerTexts()).toEqual([newest]);
});

test("while it is not known how the shop taxes, a product shows no treatment that it has not", async () => {
  await page.evaluate(`orvelaPOS.taxes.getProductTaxCategoryOptions = () => Promise.reject(new Error("Indisponible"))`);
  await button("Nouveau produit").click();
  await button("Retour Produits").click();
  await find("sandales");
  await rows().first().click();
  const shown = field("Régime fiscal").locator("option:checked");
  expect(await shown.innerText()).toBe("Catégories de taxe indisponibles");
});
