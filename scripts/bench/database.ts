// Measures the overhead of the typed data layer against hand-written statements on the same connection.
import { type DatabaseClient, getDatabaseClient } from "../../main/database/client.ts";
import { increment, is, newId } from "../../main/database/layer/index.ts";
import { compare, type Report } from "../measure.ts";

export function measure(report: Report): void {
  const db = getDatabaseClient();
  const products = db.many(
    "Product",
    { kind: "PRODUCT", hasVariants: false, stockQuantity: is({ gt: 10 }) },
    { take: 300 },
  );
  const sale = db.get("Sale", { customerId: is({ not: null }) });
  const place = { ...sale, customerId: sale.customerId ?? "", productIds: products.map((product) => product.id) };

  const byHand = writeByHand(db, place);
  const row = (what: string, { oursMs, otherMs }: ReturnType<typeof compare>) => {
    const [ours, other] = [oursMs, otherMs].map((ms) => `${(ms * 1000).toFixed(0)} µs`);
    report(what, `${ours}, by hand ${other}: ${((100 * otherMs) / oursMs).toFixed(0)} % of its speed`);
  };
  row("Sale of 3 products, 15 statements in one transaction", compare(sellThroughLayer(db, place), byHand.sell));

  const ids = db.many("Sale", { customerId: is({ not: null }) }, { take: 100 }).map(({ id }) => id);
  const readAll = (read: (id: string) => unknown) => () => ids.forEach(read);
  const read = (id: string) => db.get("Sale", { id }, { with: { items: true, payments: true, customer: true } });
  row("100 sales with lines, payments and customer", compare(readAll(read), readAll(byHand.read)));
}

interface Place {
  storeId: string;
  registerId: string;
  userId: string;
  customerId: string;
  productIds: readonly string[];
}
const lines = (sale: number, { productIds }: Place) =>
  [0, 1, 2].map((line) => productIds[(sale * 3 + line) % productIds.length] ?? "");

function sellThroughLayer(db: DatabaseClient, place: Place): () => void {
  const { storeId, registerId, userId, customerId } = place;
  const day = { storeCode: "LAYER", registerCode: "01", businessDate: "20260101" };
  let sales = 0;
  return () =>
    db.transaction(() => {
      const sequence = db.upsert(
        "SaleReferenceSequence",
        ["storeCode", "registerCode", "businessDate"],
        { ...day, lastSequence: 1 },
        { lastSequence: increment() },
      );
      const sale = db.insert("Sale", {
        reference: `layer-${sequence.lastSequence}`,
        clientRequestId: newId(),
        storeId,
        registerId,
        userId,
        customerId,
        subtotalCents: 300,
        totalCents: 300,
        status: "PAID",
      });
      for (const productId of lines(sales++, place)) {
        const product = db.get("Product", { id: productId });
        const item = db.insert("SaleItem", {
          saleId: sale.id,
          productId,
          productNameSnapshot: product.name,
          quantity: 1,
          unitPriceCents: product.salePriceCents,
          totalCents: product.salePriceCents,
        });
        db.update("Product", { id: productId, stockQuantity: is({ gte: -1e6 }) }, { stockQuantity: increment(-1) });
        db.insert("StockMovement", {
          storeId,
          productId,
          type: "OUT",
          sourceType: "SALE",
          quantity: -1,
          reason: "Vente",
          createdById: userId,
          saleId: sale.id,
          saleItemId: item.id,
        });
      }
      db.insert("Payment", { saleId: sale.id, method: "CASH", amountCents: 300, createdBy: userId });
    });
}

function writeByHand({ connection }: DatabaseClient, place: Place) {
  const prepare = (text: string) => connection.prepare<unknown[], Record<string, unknown>>(text);
  const insert = (table: string, columns: string) =>
    prepare(`INSERT INTO ${table} (${columns}) VALUES (${columns.replaceAll(/\w+/g, "?")})`);
  const begin = prepare("BEGIN IMMEDIATE");
  const commit = prepare("COMMIT");
  const count = prepare(`
    INSERT INTO SaleReferenceSequence (id, storeCode, registerCode, businessDate, lastSequence, createdAt, updatedAt)
    VALUES (?, 'HAND', '01', '20260101', 1, ?, ?) ON CONFLICT (storeCode, registerCode, businessDate)
    DO UPDATE SET lastSequence = lastSequence + 1, updatedAt = excluded.updatedAt RETURNING lastSequence`);
  const addSale = insert(
    "Sale",
    "id, reference, clientRequestId, storeId, registerId, userId, customerId, subtotalCents, totalCents, status, createdAt, updatedAt",
  );
  const findProduct = prepare("SELECT * FROM Product WHERE id = ?");
  const addItem = insert(
    "SaleItem",
    "id, saleId, productId, productNameSnapshot, quantity, unitPriceCents, totalCents, createdAt",
  );
  const takeStock = prepare(
    "UPDATE Product SET stockQuantity = stockQuantity - 1, updatedAt = ? WHERE id = ? AND stockQuantity >= -1000000",
  );
  const addMovement = insert(
    "StockMovement",
    "id, storeId, productId, type, source, quantity, reason, userId, saleId, saleItemId, createdAt",
  );
  const addPayment = insert("Payment", "id, saleId, method, amountCents, createdBy, createdAt");
  const findSale = prepare("SELECT * FROM Sale WHERE id = ?");
  const findItems = prepare("SELECT * FROM SaleItem WHERE saleId = ?");
  const findPayments = prepare("SELECT * FROM Payment WHERE saleId = ?");
  const findCustomer = prepare("SELECT * FROM Customer WHERE id = ?");

  const { storeId, registerId, userId, customerId } = place;
  let sales = 0;
  const sell = () => {
    begin.run();
    const at = Date.now();
    const sequence = count.get(newId(), at, at)?.lastSequence;
    const id = newId();
    addSale.run(id, `hand-${sequence}`, newId(), storeId, registerId, userId, customerId, 300, 300, "PAID", at, at);
    for (const productId of lines(sales++, place)) {
      const { name, salePriceCents } = findProduct.get(productId) ?? {};
      const itemId = newId();
      addItem.run(itemId, id, productId, name, 1, salePriceCents, salePriceCents, at);
      takeStock.run(at, productId);
      addMovement.run(newId(), storeId, productId, "OUT", "SALE", -1, "Vente", userId, id, itemId, at);
    }
    addPayment.run(newId(), id, "CASH", 300, userId, at);
    commit.run();
  };
  const dated = (row: Record<string, unknown>, ...columns: string[]) => {
    for (const column of columns) if (row[column] !== null) row[column] = new Date(row[column] as number);
    return row;
  };
  const read = (id: string) => {
    const sale = dated(findSale.get(id) ?? {}, "createdAt", "updatedAt");
    const customer = dated(findCustomer.get(sale.customerId) ?? {}, "createdAt", "updatedAt", "deletedAt");
    customer.active = customer.active === 1;
    sale.customer = customer;
    sale.items = findItems.all(id).map((item) => dated(item, "createdAt", "costSnapshotCreatedAt"));
    sale.payments = findPayments.all(id).map((payment) => dated(payment, "createdAt"));
    return sale;
  };
  return { sell, read };
}
