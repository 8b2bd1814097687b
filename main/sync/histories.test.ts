// Tills work side by side while their rights change, replies get lost, processes die and a till restores an old backup.
// Afterwards they must agree, and be silent.
// ORVELA_TEST_HISTORIES=100-199 plays the histories of those seeds instead of the usual ones.
import { expect, test } from "vitest";
import { differences } from "../../test/histories/differences.ts";
import { History } from "../../test/histories/history.ts";
import type { DatabaseClient } from "../database/client.ts";
import { sql } from "../database/layer/index.ts";

const [firstSeed = 1, lastSeed = firstSeed] = (process.env.ORVELA_TEST_HISTORIES ?? "1-2").split("-").map(Number);
const seeds = Array.from({ length: lastSeed - firstSeed + 1 }, (_, index) => firstSeed + index);

const names = ["ana", "ben", "cleo", "dov"];

test.for(seeds)("history %i", { timeout: 600_000 }, async (seed, { onTestFinished, onTestFailed }) => {
  const history = await History.open(seed, names.slice(0, 2 + ((seed + 2) % 3)));
  onTestFinished(() => history.close());
  onTestFailed(() => console.log(history.story.join("\n")));

  await history.begin();
  expect(history.story.filter((line) => line.includes("refused"))).toEqual([]);
  await history.backUp();
  await history.suffer("loss of rights");
  for (const mishap of ["kill at push", "restore", "kill while applying"] as const) {
    for (const _ of [1, 2]) await history.work(30);
    await history.suffer(mishap);
  }
  await history.work(30);
  history.allowEverything();
  const isAtRest = await history.comeToRest();

  const [first] = history.tills;
  const sales = history.story.filter((line) => /: sell[a-z ]*$/.test(line)).length;
  for (const { name, db } of history.tills) {
    expect(unfinishedEvents(db), name).toEqual([]);
    expect(differences(first.db, db), name).toEqual([]);
    expect(unexplainedTotals(db), name).toEqual([]);
    expect(needlessQuestions(db), name).toEqual([]);
    expect(db.count("Sale"), name).toBe(sales);
  }
  expect(isAtRest).toBe(true);
  const { journal } = history.cloud.store;
  const { length } = journal;
  for (const till of history.tills) expect((await till.inside.runFullPass()).success).toBe(true);
  expect(journal.slice(length)).toEqual([]);
});

const unfinishedEvents = (db: DatabaseClient) =>
  db.query(sql`
    SELECT eventType, status, lastError FROM SyncOutbox WHERE status NOT IN ('SYNCED', 'SUPERSEDED')
    UNION ALL SELECT changeType, status, lastError FROM SyncInbox WHERE status <> 'APPLIED' OR failureClass = 'REVIEW'`);

/** A movement that was counted twice, or not at all, shows in a stock or a debt. */
const unexplainedTotals = (db: DatabaseClient) =>
  db.query(sql`
    SELECT name FROM Product own
    WHERE stockQuantity <> (SELECT total(quantity) FROM StockMovement
      WHERE productId = own.id AND (variantId IS NOT NULL OR NOT own.hasVariants))
    UNION ALL SELECT name FROM Customer own
    WHERE balanceDueCents <> (SELECT total(amountCents) FROM CustomerCreditMovement WHERE customerId = own.id)`);

/** Nobody has to choose between two versions of a whole collection, or of a cash day that only one till has closed. */
const needlessQuestions = (db: DatabaseClient) =>
  db.query(sql`
    SELECT resolution, detectedAt FROM SyncConflict
    WHERE resolution IN ('KEEP_LOCAL', 'USE_REMOTE')
      AND (aggregateType LIKE '%Collection' AND outboxId IS NOT NULL
        OR aggregateType = 'CashSession' AND localPayloadJson ->> '$.rows[0].status' <> 'CLOSED')`);
