// What customers come back for: returns, and paying off their credit. Both go through the real transactions.
import { randomUUID } from "node:crypto";
import type { SessionContext } from "../../main/access/session/session.ts";
import { recordCancellation } from "../../main/cash/returns/return-cancellation.ts";
import { recordReturn } from "../../main/cash/returns/return-creation.ts";
import { loadReturn } from "../../main/cash/returns/return-detail.ts";
import { buildReturnPreview } from "../../main/cash/returns/return-preview.ts";
import { loadReturnableSale } from "../../main/cash/returns/returnable-sale.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { is } from "../../main/database/layer/index.ts";
import { setClock } from "../../main/runtime/clock.ts";
import { idempotencyRequestHash } from "../../main/runtime/request-hash.ts";
import { settleCredit } from "../../main/sales/customers/credit-settlement.ts";
import type { Filling } from "./filling.ts";
import { rootSession } from "./tickets.ts";

const reasons = ["Emballage abîmé", "Date dépassée", "Erreur d’article", "Le client a changé d’avis"];

/** In the open cash day, after its last sale. */
export function fillAfterSales(filling: Filling, cashSessionId: string, at: Date): void {
  const session = rootSession(filling.user);
  // The clock stands still at the given moment while the returns and settlements are recorded. The
  // finally block puts the previous clock back even when one of them throws; otherwise the rest of
  // the filling would go on at this frozen time.
  const previousClock = setClock(() => at);
  try {
    // The explicit order matters because each sale consumes random draws: in another order the
    // same seed would pick other sales.
    const sales = getDatabaseClient().many("Sale", { cashSessionId }, { orderBy: { id: "asc" } });
    for (const { id } of sales) if (filling.random.happens(0.03)) takeBack(filling, session, id);
    if (filling.random.happens(0.5)) settleSomeCredit(filling, session);
  } finally {
    setClock(previousClock);
  }
}

/** The whole sale or one unit of it, refunded as it was paid. Now and then the return is cancelled again. */
function takeBack({ random, user }: Filling, session: SessionContext, saleId: string): void {
  const sale = loadReturnableSale(session.storeId, saleId);
  const [payment, another] = sale.payments;
  // Only a sale with exactly one payment goes on, so the whole refund can use that payment's
  // method without being split.
  if (!payment || another) return;
  // Three times in ten all lines go back in full. Otherwise one line is drawn and its quantity is
  // replaced by 1.
  const lines = random.happens(0.3) ? sale.items : [{ ...random.of(sale.items), quantity: 1 }];
  const items = lines.map(({ id, quantity }) => ({ saleItemId: id, quantity, restock: random.happens(0.7) }));
  // The preview is asked with no refunds yet, just to learn the total. That total then becomes the
  // amount of the single refund, so the two agree.
  const { totalAmountCents } = buildReturnPreview(sale, { saleId, items, refunds: [] }, { isFinal: false });
  const refunds = [{ method: payment.method, amountCents: totalAmountCents }];
  const request = { saleId, items, refunds, reason: random.of(reasons) };
  const approver = { userId: user.id, name: user.fullName, role: session.roleName };
  // The hash covers the request without its idempotency key. The key is a fresh random UUID, and
  // hashing it too would give equal requests different hashes.
  const trail = { requestHash: idempotencyRequestHash(request), approver };
  const { id } = recordReturn(session, { ...request, idempotencyKey: randomUUID() }, trail);
  if (random.happens(0.1)) recordCancellation(session, loadReturn(session.storeId, id), "Erreur de saisie", approver);
}

function settleSomeCredit({ random }: Filling, session: SessionContext): void {
  const debtors = getDatabaseClient().many("Customer", { balanceDueCents: is({ gt: 0 }) }, { orderBy: { id: "asc" } });
  if (debtors.length === 0) return;
  const { id: customerId, balanceDueCents } = random.of(debtors);
  // The payment never exceeds the debt: a balance of 150,000 cents with a draw of 500,000 pays
  // 150,000, while a draw of 100,000 leaves 50,000 owing.
  const amountCents = Math.min(balanceDueCents, random.of([100_000, 200_000, 500_000]));
  // CASH is listed twice so that it is drawn two times in three.
  const method = random.of(["CASH", "CASH", "MOBILE_MONEY"] as const);
  settleCredit(session, { customerId, amountCents, method, reference: null, note: null });
}
