// What is done at the counter, beyond the steps of a sale that all tests of the till share (../till.ts).
import { expect } from "vitest";
import { signInWithPin } from "../../interface.ts";
import { approveAs, button, dialog, field, link, page, scan, waitForText, waitForToast } from "../page.ts";
import { cashOperations, fillCashOperation, scanAll, tool } from "../till.ts";
import type { Article, Person } from "./office.ts";

/**
 * Works the till through its French labels, on the page that the helpers of page.ts share. The
 * functions carry on from the screen that the previous step left, so their order matters. Some
 * wait for a toast or a counter that confirms the step, but `closeDay`, `takeMobileMoney` and
 * `takeBack` return right after their last click, and the caller has to wait for the outcome.
 */
export const signInAs = (person: Person) => signInWithPin(page, person);

export async function handTillTo(person: Person): Promise<void> {
  await button("Verrouiller la caisse").click();
  await button("Changer d’utilisateur").click();
  await signInAs(person);
}

export async function openDay(float: number): Promise<void> {
  await field("Fond de caisse").fill(String(float));
  await button("Ouvrir la journée").click();
  await waitForToast("Caisse ouverte");
}

export async function closeDay(counted: number): Promise<void> {
  await link("Journée caisse").click();
  await field("Espèces comptées").fill(String(counted));
  await button("Confirmer la clôture").click();
  // The button in the dialog has the same label as the one that opened it, so the search is
  // limited to the dialog.
  await button("Confirmer la clôture", dialog()).click();
}

export const scanArticles = (...articles: Article[]) => scanAll(...articles.map(({ barcode }) => barcode));

export async function takeMobileMoney(network: string, buyerPhone: string): Promise<void> {
  await button("Mobile Money").click();
  await button(network).click();
  await field("Téléphone de l’acheteur (obligatoire)").fill(buyerPhone);
  await button("Montant exact").click();
  await button("Confirmer le montant reçu").click();
}

export async function suspendTicket(): Promise<void> {
  await tool("Suspendre").click();
  await page.locator("#pos-suspend-cart-button").click();
  await button("Suspendre le panier").click();
  // The count must be exactly 1, so this works only when no other ticket is on hold.
  await tool("En attente (1)").waitFor();
}

export async function resumeTicket(): Promise<void> {
  await tool("En attente (1)").click();
  await button("Reprendre").click();
  await tool("En attente (0)").waitFor();
}

export async function withdraw(francs: number, reason: string, manager: Person): Promise<void> {
  await fillCashOperation("Retrait", francs, reason);
  await button("Vérifier le retrait").click();
  // The manager's approval comes between the check and the final confirmation, while the cashier
  // stays signed in.
  await approveAs(manager);
  await button("Confirmer le retrait", dialog("Confirmer le retrait")).click();
  await waitForToast("Opération caisse enregistrée.");
  await button("Fermer", cashOperations()).click();
}

/** Scans the receipt and the article, refunds what the page proposes in cash, and prints the return's receipt. */
export async function takeBack({ barcode }: Article, receiptCode: string, manager: Person): Promise<void> {
  await tool("Retour").click();
  await button("Ouvrir").click();
  // The receipt is scanned without a click into a field, so the field must already have the focus.
  await field("Scanner facture, S-... ou paiement").and(page.locator(":focus")).waitFor();
  await scan(receiptCode);
  await waitForText("Aucun article sélectionné.");
  await field("Scanner code-barres / SKU produit").click();
  await scan(barcode);
  // The refund is proposed a moment after the scan. An empty field or a 0 keeps the poll waiting,
  // and an amount such as 1500 ends it.
  await expect.poll(() => field("Montant").inputValue()).toMatch(/^[1-9]/);
  await field("Raison du retour").fill("Achetée par erreur");
  await approveAs(manager);
  await button("Enregistrer retour").click();
  await button("Imprimer reçu retour").click();
}
