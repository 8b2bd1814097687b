// Fills a new shop for screenshots, tests and benchmarks: node scripts/fill-shop.ts FOLDER [products=148] [sales=600]
// ...
import { existsSync } from "node:fs";
import { bootstrapDatabase } from "../main/app/bootstrap.ts";
import { disconnectDatabaseClient, getDatabaseClient, transaction } from "../main/database/client.ts";
import { getDatabasePath } from "../main/runtime/profile.ts";
import { fillCashDesk } from "./fill/cash-desk.ts";
import { fillCatalog } from "./fill/catalog.ts";
import { fillCustomers } from "./fill/customers.ts";
import { type Filling, Random, type ShopSize } from "./fill/filling.ts";
import { fillImages } from "./fill/images.ts";
import { fillPromotions } from "./fill/promotions.ts";
import { fillPurchases } from "./fill/purchases.ts";
import { fillSales } from "./fill/sales.ts";
import { fillStock } from "./fill/stock.ts";
import { fillTaxes } from "./fill/taxes.ts";
import { fillUsers } from "./fill/users.ts";

/** A part may use what the parts before it wrote. A new one gets its own file in scripts/fill. */
const parts: readonly ((filling: Filling) => void)[] = [
  fillUsers,
  fillCatalog,
  fillTaxes,
  fillImages,
  fillCustomers,
  fillStock,
  fillPurchases,
  fillPromotions,
  fillSales,
  fillCashDesk,
];

const ordinary: ShopSize = {
  products: 148,
  suppliers: 6,
  purchases: 0,
  customers: 60,
  movements: 400,
  sales: 600,
  days: 30,
};

/** Fills the shop of this process, once. */
export async function fillShop(wanted: Partial<ShopSize> = {}): Promise<void> {
  const { connection } = getDatabaseClient();
  // Trade durability for speed: an interrupted fill is simply repeated in a new folder.
  for (const setting of ["journal_mode = MEMORY", "synchronous = OFF", "cache_size = -1000000", "foreign_keys = OFF"]) {
    connection.pragma(setting);
  }
  const filling = { ...nameShop(), size: { ...ordinary, ...wanted }, random: new Random(7) };
  for (const fill of parts) transaction(() => fill(filling));
  // The next use reopens the database with its durable settings.
  await disconnectDatabaseClient();
}

function nameShop(): Omit<Filling, "size" | "random"> {
  const db = getDatabaseClient();
  const user = db.get("User", { isRootSuperAdmin: true });
  const name = "Alimentation Bel Air";
  const place = { address: "Carré 412, rue des Cheminots, Cotonou", phone: "01 97 00 12 34", currency: "XOF" };
  db.update("CompanySettings", { storeId: user.storeId }, { ...place, companyName: name });
  return {
    store: db.updateOne("Store", { id: user.storeId }, { ...place, name, city: "Cotonou", country: "Bénin" }),
    register: db.get("Register", { storeId: user.storeId }),
    user: db.updateOne("User", { id: user.id }, { fullName: "Awa Kossou" }),
  };
}

if (import.meta.main) {
  const [folder, ...sizes] = process.argv.slice(2);
  if (!folder) throw new Error("Which folder? A shop that exists is never filled.");
  process.env.ORVELA_POS_DATA_DIR = folder;
  if (existsSync(getDatabasePath())) throw new Error(`${folder} already holds a shop.`);
  await bootstrapDatabase();
  await fillShop(
    Object.fromEntries(sizes.map((size) => size.split("=")).map(([name, count]) => [name, Number(count)])),
  );
}
