// The services page and the categories page, end to end.

import { afterAll, beforeAll, expect, test } from "vitest";
import { getDatabaseClient } from "../../main/database/client.ts";
import { onePixel } from "../fixtures/images.ts";
import { insertProduct, productNamed, storeId } from "../fixtures/products.ts";
import { insertTaxCategory, setTaxMode } from "../fixtures/taxes.ts";
import { openTestShop, type TestShop } from "../shop.ts";
import {
  button,
  currentPath,
  dialog,
  field,
  holdReplies,
  link,
  openSignedInPage,
  page,
  refuseRequests,
  searchField,
  waitForText,
  waitForToast,
} from "./page.ts";

/**
 * One shop, opened in beforeAll, serves all the tests here, and these hooks don't empty its
 * database between them. A test therefore sets the tax mode it needs and uses names of its own.
 */
let shop: TestShop;

beforeAll(async () => {
  shop = await openTestShop();
});
afterAll(() => shop.close());

const storedCategory = (name: string) => getDatabaseClient().get("Category", { name });
/**
 * Writes straight to the database, so a test starts with its tree in place. Returning the id lets
 * calls nest: addCategory("riz", addCategory("Épicerie")) makes the parent first, then its child.
 */
const addCategory = (name: string, parentId: string | null = null) =>
  getDatabaseClient().insert("Category", { storeId: storeId(), name, parentId }).id;
const treeItem = (name: string) => page.getByRole("treeitem", { name, exact: true });
/**
 * The lookup stays inside the tree, because an open category's name can also appear elsewhere on
 * the page, such as in its panel.
 */
const open = (name: string) => page.getByRole("tree").getByTitle(name, { exact: true }).click();
const panel = (name: string) => page.getByRole("complementary", { name, exact: true });
const save = () => button("Enregistrer", dialog()).click();

/**
 * The bytes are the same one-pixel image whatever type is declared, and the file name has no
 * extension. Only mimeType differs between a choice that is accepted and one that is refused.
 */
const chooseImage = (mimeType: string) =>
  page.locator("input[type=file]").setInputFiles({ name: "image", mimeType, buffer: onePixel });

test("files a new service in a new section, and keeps it when the section is deleted", async () => {
  // 1800 basis points are 18 %. The test picks no tax in the dialog, so the taxCategoryId expected
  // below can only come from this default.
  insertTaxCategory("standard", [{ rateBps: 1800 }]);
  setTaxMode("ADDED", "standard");
  await openSignedInPage(shop, { path: "/services", touch: false });
  await button("Ajouter une section").click();
  // Saving with no name must be refused and leave the dialog open, since the next steps fill in
  // the same form and save it again.
  await save();
  await waitForText("Saisissez le nom de la section.");
  await field("Nom de la section").fill("Coiffure");
  await save();
  await button("Nouveau service").click();
  await field("Nom du service").fill("Tresses");
  await field(/^Prix fixe/).fill("1.0.0");
  await save();
  await waitForText("Saisissez un prix positif ou nul");
  // A decimal comma is accepted and a single decimal is enough: 12,5 is stored as 1250 cents.
  await field(/^Prix fixe/).fill("12,5");
  await chooseImage("image/png");
  // The button to remove the image appears once the PNG is in place. Without this wait, the BMP
  // could be chosen before the first choice has been handled.
  await button("Retirer l’image").waitFor();
  // A refused choice must not displace the accepted one: the saved imagePath still ends in .png.
  await chooseImage("image/bmp");
  await waitForText("Choisissez une image PNG");
  await save();
  await waitForToast("Service enregistré.");
  expect(productNamed("Tresses")).toMatchObject({
    salePriceCents: 1250,
    categoryId: storedCategory("Coiffure").id,
    taxCategoryId: "standard",
    imagePath: expect.stringMatching(/\.png$/),
  });

  await button("Renommer la section").click();
  await button("Supprimer la section").click();
  // Both buttons carry the same words. Naming the confirmation dialog makes this click land on the
  // second one.
  await button("Supprimer la section", dialog("Supprimer la section")).click();
  await waitForToast("Section supprimée.");
  await button("Modifier Tresses").click();
  await button("Retirer l’image").click();
  await save();
  // Polls because no toast is awaited after this save. The null categoryId shows that the service
  // outlived its section, and the null imagePath comes from the removal just saved.
  await expect.poll(() => productNamed("Tresses")).toMatchObject({ categoryId: null, imagePath: null });
});

test("steps back from a page that has become empty, and a saved service keeps its codes", async () => {
  // Undoes the mode that the first test set in the shared shop.
  setTaxMode("DISABLED");
  const codes = { sku: "COPIE-Z", barcode: "4006381333931" };
  // Twenty numbered copies plus “Copie Z” make 21 matches, which leaves “Copie Z” alone on the
  // second page.
  for (let number = 1; number <= 20; number++) insertProduct({ kind: "SERVICE", name: `Copie ${number}` });
  insertProduct({ kind: "SERVICE", name: "Copie Z", ...codes });
  await openSignedInPage(shop, { path: "/services", touch: false });
  await searchField().fill("Copie");
  // The filter matters: once “Copie Z” is switched off it no longer matches, and the second page
  // has nothing left to show.
  await field("Statut").selectOption("ACTIVE");
  await button("Suivant").click();
  await button("Modifier Copie Z").click();
  await field("Disponible à la caisse").uncheck();
  await save();
  // “Copie 1” belongs to the first page, so its button appears only if the list has stepped back
  // by itself.
  await button("Modifier Copie 1").waitFor();
  // The test never touches the codes in the dialog, so a save that sent only the visible fields
  // and cleared the rest would fail here.
  expect(productNamed("Copie Z")).toMatchObject({ ...codes, active: false });
});

test("grows a branch, asks before typed changes are lost, and closes a category that the search hides", async () => {
  insertProduct({ name: "Soda", categoryId: addCategory("Boissons") });
  await openSignedInPage(shop, { path: "/categories", touch: false });
  await button("Ajouter une sous-catégorie", treeItem("Boissons")).click();
  // Typed with spaces around and between the words; from here on the category is looked up as
  // “Eaux plates”.
  await field("Nom").fill("  Eaux   plates ");
  await open("Boissons");
  // Going on with the edit must keep the typed name and the chosen parent, as the next click
  // creates the category from them.
  await button("Continuer la modification").click();
  await button("Créer la catégorie").click();
  await panel("Eaux plates").waitFor();
  expect(await treeItem("Eaux plates").getAttribute("aria-level")).toBe("2");

  await open("Boissons");
  // Boissons now holds both a product and a subcategory, so it can't be deleted.
  expect(await button("Supprimer").isDisabled()).toBe(true);
  await button("Modifier").click();
  await page.getByRole("switch").uncheck();
  await button("Mettre à jour").click();
  // The counts are Soda, filed directly in Boissons, and the “Eaux plates” just created.
  await waitForText("1 produit(s) directement et 1 sous-catégorie(s)", dialog());
  await button("Désactiver").click();
  await waitForToast("Catégorie mise à jour.");
  await open("Eaux plates");
  await waitForText("Cette catégorie se trouve sous « Boissons »");

  await searchField().fill("BOIS");
  // Search ignores case, while the mark keeps the spelling of the name: BOIS highlights “Bois” in
  // Boissons. “Eaux plates”, which was open, doesn't match and so is closed.
  await expect.poll(() => page.locator("mark").allInnerTexts()).toEqual(["Bois"]);
  await waitForText("Aucune catégorie sélectionnée");
  await button("Nouvelle catégorie").first().click();
  await field("Nom").fill("Jus");
  await button("Créer la catégorie").click();
  await panel("Jus").waitFor();
  await open("Boissons");
  await link("Produits directs 1").click();
  await expect.poll(currentPath).toBe(`/products?categoryId=${storedCategory("Boissons").id}`);
});

test("shows a refused move in its dialog, and a late deletion leaves the next category open", async () => {
  // “riz” sits under Épicerie and “Riz” at the top level. They can coexist there, but moving “Riz”
  // into Épicerie clashes, because the names differ only by case.
  addCategory("riz", addCategory("Épicerie"));
  const cereals = addCategory("Céréales");
  addCategory("Riz");
  await openSignedInPage(shop, { path: "/categories", touch: false });
  await open("Riz");
  await button("Déplacer").click();
  await field("Nouvel emplacement").selectOption({ label: "Épicerie" });
  await button("Déplacer la catégorie").click();
  await waitForText("Une catégorie avec ce nom existe déjà.", dialog());
  // The dialog has stayed open after the refusal, so another destination can be chosen without
  // starting again.
  await field("Nouvel emplacement").selectOption({ label: "Céréales" });
  await button("Déplacer la catégorie").click();
  await waitForToast("Catégorie déplacée.");
  expect(storedCategory("Riz").parentId).toBe(cereals);

  const remove = async () => {
    await button("Supprimer").click();
    await button("Supprimer la catégorie").click();
  };
  refuseRequests("categories:remove", "CATEGORY_IN_USE: Cette catégorie est utilisée par une promotion.");
  // This deletion is refused and “Riz” stays selected, which is why the same two clicks can be
  // repeated below.
  await remove();
  await waitForText("utilisée par une promotion");
  // Holds back the answer to the deletion, so the user can close the dialog, open Épicerie and
  // start typing while it is still pending.
  const release = holdReplies("categories:remove");
  await remove();
  await page.keyboard.press("Escape");
  await open("Épicerie");
  await button("Modifier").click();
  await field("Description").fill("Rayon du fond");
  release();
  // Riz leaving the tree proves that the late answer has been handled. Reading the description
  // earlier could pass before the answer had any chance to disturb it.
  await treeItem("Riz").waitFor({ state: "detached" });
  expect(await field("Description").inputValue()).toBe("Rayon du fond");
});
