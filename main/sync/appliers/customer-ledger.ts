// A customer's debt and points are sums of entries. A received entry adds its amount, once.
import { getDatabaseClient } from "../../database/client.ts";
import { increment } from "../../database/layer/index.ts";
import { requiredMappedId } from "../identity/dependencies.ts";
import { optionalLinks } from "../identity/optional-links.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow } from "./received-event.ts";
import { fieldsOf, rowExists } from "./row-writing.ts";

type LedgerTable = "CustomerCreditMovement" | "CustomerLoyaltyMovement";

/**
 * Adds to the customer's totals instead of replacing them, so entries made here stay counted. A
 * balance of 5000 and a credit entry of 1200 give 6200.
 */
export function applyCustomerLedger(event: ReceivedEvent): void {
  const db = getDatabaseClient();
  const { storeId, rows } = openEnvelope(event, "CUSTOMER_LEDGER_ENTRY_V1");
  for (const row of rows) {
    const customerId = requiredMappedId("Customer", row.customerId, { storeId });
    // This check keeps the sum right: an entry that comes a second time is already stored under
    // its id, so neither the insert nor the increment runs again.
    if (row.entity === "CREDIT" && !rowExists("CustomerCreditMovement", row.id)) {
      const entry = entryOf("CustomerCreditMovement", row, customerId, storeId);
      db.insert("CustomerCreditMovement", entry);
      db.update("Customer", { id: customerId }, { balanceDueCents: increment(entry.amountCents) });
    } else if (row.entity === "LOYALTY" && !rowExists("CustomerLoyaltyMovement", row.id)) {
      // Read apart from entryOf, which takes only the fields that both ledgers have.
      const { pointsDelta } = fieldsOf("CustomerLoyaltyMovement", row, ["pointsDelta"]);
      const entry = entryOf("CustomerLoyaltyMovement", row, customerId, storeId);
      db.insert("CustomerLoyaltyMovement", { ...entry, pointsDelta });
      // A negative delta lowers the points, so points that were spent need no case of their own.
      db.update("Customer", { id: customerId }, { loyaltyPoints: increment(pointsDelta) });
    }
  }
}

/**
 * Keeps the id that was sent, because that is what rowExists looks for when the entry comes again.
 */
const entryOf = <Table extends LedgerTable>(table: Table, row: ReceivedRow, customerId: string, storeId: string) => ({
  id: row.id,
  customerId,
  ...optionalLinks(table as LedgerTable, row.id, row, { storeId }),
  ...fieldsOf(table, row, ["amountCents", "type", "reason", "createdAt"]),
});
