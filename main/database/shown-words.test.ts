/*
 * Stores French texts of the kind that the service writes, then searches four lists in the shop's
 * language and compares the totals. The rows are inserted once and no case changes them, so a
 * total depends just on the language and the search. Each case sets the language itself and then
 * sends its request through the same channels as the interface.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Language } from "../../shared/translations/index.ts";
import { openCashDay } from "../../test/fixtures/cash-day.ts";
import { insertProduct, storeId } from "../../test/fixtures/products.ts";
import { openTestShop, type TestShop } from "../../test/shop.ts";
import { getDatabaseClient } from "./client.ts";

let shop: TestShop;
beforeAll(async () => {
  shop = await openTestShop();
  const db = getDatabaseClient();
  const { id: cashSessionId } = await openCashDay(shop);
  const { id: userId } = db.get("User", { isRootSuperAdmin: true });
  const { id: productId } = insertProduct({});
  const movement = { storeId: storeId(), productId, createdById: userId, sourceType: "MANUAL", type: "OUT" } as const;
  // The first reason is the service's own wording, the second is a user's text that merely begins
  // with the same word.
  for (const reason of ["Vente TV-MAIN-1", "Vente au marché"])
    db.insert("StockMovement", { ...movement, quantity: -1, reason });
  const operation = { cashSessionId, createdByUserId: userId, type: "DEPOSIT", amountCents: 1 } as const;
  // Again one text of the service and one typed by hand.
  for (const reason of ["Règlement crédit client (BANK_TRANSFER)", "Virement oublié"])
    db.insert("CashOperation", { ...operation, reason });
  const opening = { storeId: storeId(), cashSessionId, openedByUserId: userId } as const;
  db.insert("CashDrawerEvent", {
    ...opening,
    reason: "CASH_CHECK",
    hardwareStatus: "NOT_CONFIGURED",
    hardwareMessage: "Tiroir non configuré.",
  });
  db.insert("SyncLog", { level: "INFO", message: "Le pull a échoué: Module désactivé sur ce poste." });
});
afterAll(() => shop.close());

// "sale" finds one movement in English, because the typed "Vente au marché" is not translated, and
// none in French. "vente" in French finds both, since both stored texts contain it.
test.each<[Language, string, "movements" | "operations" | "openings" | "log", number]>([
  ["pt", "Venda TV-MAIN-1", "movements", 1],
  ["en", "sale", "movements", 1],
  ["fr", "vente", "movements", 2],
  ["fr", "sale", "movements", 0],
  ["pt", "pagamento transferencia", "operations", 1],
  ["fr", "virement", "operations", 2],
  ["fr", "vérification", "openings", 1],
  ["pt", "gaveta configurada", "openings", 1],
  ["en", "receiving turned off", "log", 1],
])("in %s, %s finds the %s that are shown with it", async (displayLanguage, search, list, total) => {
  // Set for each case, as the language of the one before is still in the file.
  getDatabaseClient().update("CompanySettings", {}, { displayLanguage });
  const { request, token } = shop;
  const answers = {
    movements: () => request("stock:getMovements", { token, query: search }),
    operations: () => request("cashOperations:list", { token, search }),
    openings: () => request("cashDrawer:list", { token, search }),
    log: () => request("cloudApi:listLogs", { token, search }),
  };
  expect((await answers[list]()).total).toBe(total);
});
