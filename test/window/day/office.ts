// What the owner does in the back office. Each step starts from the menu and ends when the screen confirms it.
import type { Credentials } from "../../interface.ts";
import {
  button,
  checkbox,
  dialog,
  field,
  fillIn,
  group,
  link,
  pressKeys,
  region,
  row,
  scan,
  searchField,
  sidePanel,
  waitForText,
  waitForToast,
} from "../page.ts";

/**
 * Sets up a shop and runs its purchases, prices, reports and backups through the labels on the
 * screens. `Person` and `Article` carry the values that are typed in, and later steps find a
 * record again by the name that an earlier step gave it. So the order counts: taxes come before
 * products, suppliers and products before an order, an order before its reception, and a backup
 * before its restoration. A step that waits for a toast, a row or the side panel lets the next one
 * start on saved data.
 */
export interface Person extends Credentials {
  name: string;
}

/** Amounts are in francs. */
export interface Article {
  name: string;
  barcode: string;
  price: number;
  /**
   * The purchase price. `addProduct` leaves it out, and it is first typed in on the lines of an
   * `order`.
   */
  cost: number;
}

export async function createShop({ name, username, pin }: Person, password: string): Promise<void> {
  await button("Créer un nouveau magasin").click();
  await fillIn({
    "Nom complet": name,
    Utilisateur: username,
    "Mot de passe": password,
    "Confirmation du mot de passe": password,
    "PIN optionnel": pin,
  });
  await button("Créer le Super Admin").click();
  // The PIN button shows that the account exists. Nobody is signed in yet, so the caller does that
  // next.
  await button("Connexion PIN").waitFor();
}

/**
 * The section's button is searched inside the group of sections, so that a button elsewhere on the
 * page with the same words can't match.
 */
async function openSettings(section: string): Promise<void> {
  await link("Paramètres").click();
  await button(section, group("Sections paramètres")).click();
}

export async function nameShop(name: string, currency: string): Promise<void> {
  await openSettings("Général");
  await field("Entreprise / magasin").fill(name);
  await field("Devise").selectOption(currency);
  await button("Enregistrer la section").click();
  // A change of currency or name is saved only after this word has been typed, so the toast would
  // not come without it.
  await field("Tapez CHANGER pour confirmer").fill("CHANGER");
  await button("Confirmer et enregistrer").click();
  await waitForToast("Général sauvegardé.");
}

export async function printEveryReceiptOn(printer: string): Promise<void> {
  await openSettings("Périphériques");
  await field("Imprimante de reçus").selectOption(printer);
  await checkbox(/^Imprimer automatiquement/).check();
  await button("Enregistrer la section").click();
  await waitForToast("Périphériques sauvegardé.");
}

export async function acceptMobileMoney(network: string, merchantPhone: string): Promise<void> {
  await openSettings("Paiements");
  await button(`Ouvrir ${network}`).click();
  await field("Téléphone marchand").fill(merchantPhone);
  await button(`Enregistrer ${network}`).click();
  await waitForToast(`Réseau ${network} enregistré.`);
}

/**
 * Goes from the rate to the category, then to the link between them and last to the shop's
 * settings, because each form offers what the one before it created. The name also serves as the
 * rate's code.
 */
export async function includeTaxInPrices(name: string, percent: number): Promise<void> {
  await link("Taxes").click();
  // Both forms on this page have the fields Nom and Code, so each is filled within its own region.
  await fillIn({ Nom: name, Code: name, "Taux (%)": percent }, region("Taux de taxe"));
  await button("Créer le taux").click();
  await waitForToast("Taux créé.");
  await fillIn({ Nom: "Standard", Code: "STD" }, region("Catégories fiscales"));
  await button("Créer la catégorie").click();
  await waitForToast("Catégorie créée.");
  // No step here selects a category first: the rate is ticked for the one that was just created.
  await checkbox(name).check();
  await button("Enregistrer les taux liés").click();
  await waitForToast("Taux liés à la catégorie enregistrés.");
  await button(/^Incluses dans le prix/).click();
  await field("Catégorie fiscale par défaut").selectOption("Standard");
  await button("Enregistrer les réglages").click();
  await waitForToast("Paramètres de taxes sauvegardés.");
}

export async function hireCashier({ name, username, pin }: Person): Promise<void> {
  await link("Accès & sécurité").click();
  await button("Nouvel utilisateur").click();
  await field("Rôle").selectOption("Caissier");
  await fillIn({ "Nom complet": name, Username: username, "PIN initial": pin });
  // Enter in the last field submits the form, so no button is clicked.
  await field("PIN initial").press("Enter");
  await waitForToast("Utilisateur créé.");
}

export async function addSupplier(name: string): Promise<void> {
  await link("Fournisseurs").click();
  await button("Nouveau fournisseur").click();
  await field("Nom").fill(name);
  await button("Créer le fournisseur").click();
  await waitForText(name, sidePanel());
}

export async function addProduct({ name, barcode, price }: Article): Promise<void> {
  await link("Produits").click();
  await button("Nouveau produit").click();
  await fillIn({ "Nom du produit": name, "Prix vente": price, "Code-barres": barcode });
  // The label contains the mark of the default category, so `includeTaxInPrices` must have made
  // Standard the default before.
  await field("Régime fiscal").selectOption("Standard · défaut");
  await button("Créer le produit").click();
  await row(name).waitFor();
}

export async function changePrice({ name }: Article, price: number): Promise<void> {
  await link("Produits").click();
  await row(name).click();
  await field("Prix vente").fill(String(price));
  // Enter saves the product, and the toast tells that the new price holds for what follows.
  await field("Prix vente").press("Enter");
  await waitForToast("Produit sauvegardé.");
}

export async function order(supplier: string, ...lines: [quantity: number, article: Article][]): Promise<void> {
  await link("Achats").click();
  await button("Créer achat fournisseur", group("Étapes des achats")).click();
  await field("Rechercher fournisseur").fill(supplier);
  // The pattern is tied to the start of the label only, so the button may show more after the
  // supplier's name.
  await button(new RegExp(`^${supplier}`)).click();
  for (const [quantity, { name, barcode, cost }] of lines) {
    // The scanned code goes to the field that has the focus. After the first line that is a
    // quantity or price field, so the search field is clicked again for each article.
    await searchField().click();
    await scan(barcode);
    // The labels contain the article's name, which tells the lines of the order apart. A line [12,
    // article] with the name Thé puts 12 into "Quantité commandée Thé" and the article's cost into
    // "Prix d’achat Thé".
    await fillIn({ [`Quantité commandée ${name}`]: quantity, [`Prix d’achat ${name}`]: cost });
  }
  await pressKeys("✓");
  await button("Créer achat").click();
  await waitForToast("Achat fournisseur créé.");
}

/** Everything that was just ordered has come. */
export async function receiveOrder(): Promise<void> {
  // Starts from the purchase that `order` left open, not from the menu, so it has to follow
  // directly.
  await button("Réceptionner stock").click();
  await button("Valider la réception stock").click();
  // Nothing is left to receive once the remainder is 0, so a partial reception would not end this
  // wait.
  await waitForText("Reste 0", sidePanel());
}

/**
 * Two names meet here: `product` is the article's, and `name` is the promotion's own.
 */
export async function promote({ name: product }: Article, name: string, percentOff: number): Promise<void> {
  await link("Promotions").click();
  await button("Nouvelle promotion").click();
  // The start lies far in the past, so the promotion applies as soon as it is active.
  await fillIn({ "Nom de la promotion": name, "Valeur (%)": percentOff, Début: "2020-01-01T08:00" });
  await field("Statut", dialog()).selectOption("Active");
  await field("Portée").selectOption("Produit spécifique");
  await checkbox(product).check();
  await button("Créer la promotion").click();
  await row(name).waitFor();
}

export async function allowCredit(customer: string, limit: number): Promise<void> {
  await link("Clients").click();
  await button("Nouveau client").click();
  await fillIn({ Nom: customer, "Limite crédit": limit });
  await button("Créer le client").click();
  await waitForText(customer, sidePanel());
}

/**
 * Returns once the view is chosen, without waiting for its figures. The caller has to wait for
 * those it checks.
 */
export async function openReport(view: string): Promise<void> {
  await link("Rapports").click();
  await button(view, group("Vues des rapports")).click();
}

export async function backUp(): Promise<void> {
  await openSettings("Sauvegarde");
  await button("Créer une sauvegarde").click();
  await waitForToast("Backup créé et vérifié.");
}

/** The backup that was made by hand. The list also has the automatic one of the day. */
export async function restoreBackup(): Promise<void> {
  await openSettings("Sauvegarde");
  await button("Restaurer", row("Manuel")).click();
  await field("Tapez RESTAURER").fill("RESTAURER");
  await button("Restaurer et exiger redémarrage").click();
  // The restored data needs a new start of the application, so no other step can follow in this
  // window.
  await waitForText("Restauration terminée. Redémarrez l’application");
}
