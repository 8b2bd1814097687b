/*
 * Walks through the cash sessions from newest to oldest and writes the cash operations and drawer
 * openings of each. A session is first turned into a day with a cashier, the manager and a
 * function that gives times within it; both writers take their times from that function. The
 * position in the list serves as the age of the day and decides which extra operations it gets.
 * Sessions, sales and the three named users must already be stored, because they are read and not
 * created here.
 */
import { getDatabaseClient } from "../../main/database/client.ts";
import { now } from "../../main/runtime/clock.ts";
import type { Row } from "../../schema/tables.ts";
import { type Filling, spread } from "./filling.ts";

const expenses = ["Sacs plastiques", "Taxi-moto pour une livraison", "Eau de Javel", "Recharge du téléphone"];
/**
 * Ages 0 to 6 get drawer events, counted in cash sessions and not in calendar days.
 */
const drawerDays = 7;
const pulseSent = { hardwareStatus: "SENT", hardwareMessage: "Commande ESC/POS envoyée à 192.168.1.50:9100." } as const;
const pulseFailed = {
  hardwareStatus: "FAILED",
  hardwareMessage: "Échec ouverture tiroir : Délai de connexion au tiroir dépassé.",
} as const;

interface CashDay {
  session: Row<"CashSession">;
  /** The moment at which this many tenths of the day have passed. */
  at(tenths: number): Date;
  cashier: Row<"User">;
  manager: Row<"User">;
}

/** Adds cash operations to every cash day, and the openings of the drawer to those of the last week. */
export function fillCashDesk(filling: Filling): void {
  const db = getDatabaseClient();
  const manager = db.get("User", { username: "koffi" });
  const cashiers = ["brenda", "moussa"].map((username) => db.get("User", { username }));
  db.many("CashSession", {}, { orderBy: { openedAt: "desc" } }).forEach((session, age) => {
    // A session that is still open has no closing time, so the present moment ends its day. For a
    // session from 08:00 to 18:00, at(4) is 12:00.
    const at = spread(session.openedAt, session.closedAt ?? now(), 10);
    const day = { session, at, manager, cashier: filling.random.of(cashiers) };
    fillOperations(filling, day, age);
    if (age < drawerDays) fillDrawerEvents(filling, day);
  });
  // None of the operations inserted here is a withdrawal, so this reaches the ones that were
  // stored before and names the manager as their approver.
  db.update("CashOperation", { type: "WITHDRAWAL" }, { approvedByUserId: manager.id });
}

/** The morning's change covers what leaves the drawer, so the day's expected cash stays as the sales made it. */
function fillOperations({ random }: Filling, { session, at, cashier, manager }: CashDay, age: number): void {
  const record = (
    tenths: number,
    operation: Pick<Row<"CashOperation">, "type" | "amountCents" | "reason"> & Partial<Row<"CashOperation">>,
  ) => {
    // A cancelled operation was last changed when it was cancelled; any other keeps its creation
    // time in both fields.
    const times = { createdAt: at(tenths), updatedAt: operation.cancelledAt ?? at(tenths) };
    const row = { cashSessionId: session.id, createdByUserId: cashier.id, ...times, ...operation };
    getDatabaseClient().insert("CashOperation", row);
  };
  // Between 100,000 and 500,000 cents, in steps of 25,000.
  const expenseCents = random.between(4, 20) * 25_000;
  const correctionCents = age % 3 === 0 ? 50_000 : 0;
  // The deposit is the sum of what leaves later. With an expense of 200,000 and a correction of
  // 50,000 it is 250,000, and 250,000 - 200,000 - 50,000 leaves nothing over.
  record(1, { type: "DEPOSIT", amountCents: expenseCents + correctionCents, reason: "Appoint de monnaie" });
  record(4, { type: "EXPENSE", amountCents: expenseCents, reason: random.of(expenses) });
  if (correctionCents > 0) {
    record(6, {
      type: "CORRECTION",
      direction: "DECREASE",
      amountCents: correctionCents,
      reason: "Monnaie rendue en trop",
      note: "Billet de 1 000 rendu à la place d’un billet de 500",
      approvedByUserId: manager.id,
    });
  }
  // Ages 0, 4, 8 and so on get an expense with ten times the amount, cancelled one tenth of the
  // day later. The deposit doesn't cover it, so the day balances only as long as cancelled
  // operations are left out of the expected cash.
  if (age % 4 === 0) {
    record(7, {
      type: "EXPENSE",
      amountCents: 10 * expenseCents,
      reason: random.of(expenses),
      status: "CANCELLED",
      cancelledAt: at(8),
      cancelledByUserId: manager.id,
      cancellationReason: "Montant mal saisi",
    });
  }
}

function fillDrawerEvents({ store, random }: Filling, { session, at, cashier }: CashDay): void {
  const db = getDatabaseClient();
  const opening = { storeId: store.id, cashSessionId: session.id, openedByUserId: cashier.id, ...pulseSent };
  // The spreads in the insert depend on their order: a failed pulse, about one in twenty, replaces
  // the sent status of the shared fields, and the seller of the sale replaces the day's cashier.
  // When the draw fails, spreading false adds nothing.
  for (const sale of db.many("Sale", { cashSessionId: session.id, payments: { method: "CASH" } })) {
    db.insert("CashDrawerEvent", {
      ...opening,
      ...(random.happens(0.05) && pulseFailed),
      openedByUserId: sale.userId,
      reason: "CHANGE_GIVEN_AFTER_SALE",
      note: `Ouverture automatique après la vente ${sale.reference}.`,
      triggerKey: `SALE:${sale.id}`,
      createdAt: sale.createdAt,
    });
  }
  db.insert("CashDrawerEvent", { ...opening, reason: "MONEY_EXCHANGE", createdAt: at(3) });
  db.insert("CashDrawerEvent", { ...opening, reason: "OTHER", note: "Pièce coincée sous le bac", createdAt: at(5) });
  db.insert("CashDrawerEvent", { ...opening, reason: "CASH_CHECK", createdAt: at(9) });
}
