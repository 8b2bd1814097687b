// Campaigns among a million stored codes and the promoted prices of a large catalog, while the till goes on writing.

import { writeAuditLog } from "../../main/access/audit/audit.ts";
import { authenticateUserSession } from "../../main/access/session/sign-in.ts";
import { getDatabaseClient } from "../../main/database/client.ts";
import { fsyncFile } from "../../main/database/database-file.ts";
import { sql } from "../../main/database/layer/index.ts";
import { listBatchCodes } from "../../main/pricing/codes/campaign-codes.ts";
import { generatePromotionCodeBatch } from "../../main/pricing/codes/campaign-generation.ts";
import { exportBatchCsv, listBatches } from "../../main/pricing/codes/campaigns.ts";
import { createPromotion } from "../../main/pricing/promotions/promotion-changes.ts";
import { getPromotion, listActivePromotionPrices, listPromotions } from "../../main/pricing/promotions/promotions.ts";
import { getDatabasePath } from "../../main/runtime/profile.ts";
import { measureStall, median, type Report } from "../measure.ts";

export const size = { products: 100_000, movements: 0, sales: 0 };

export async function measure(report: Report): Promise<void> {
  const db = getDatabaseClient();
  const { id: userId, storeId } = db.get("User", { isRootSuperAdmin: true });
  const { token } = authenticateUserSession(userId, "PIN_LOGIN_SUCCESS");
  const { promotionId, expiresAt } = await storeMillionCodes();
  const sale = createPromotion(token, {
    name: "Tout le magasin",
    triggerType: "AUTOMATIC",
    status: "ACTIVE",
    scope: "CATEGORY",
    discountType: "PERCENTAGE",
    discountValue: "10",
    startsAt: new Date(0).toISOString(),
    targets: db.many("Category").map(({ id }) => ({ categoryId: id })),
  });

  const row = async (what: string, work: () => unknown) => {
    const writing = setInterval(() => writeAuditLog({ storeId, action: "BENCH", entityType: "Bench" }), 20);
    const rounds = [];
    for (let round = 0; round < 5; round++) rounds.push(await measureStall(async () => JSON.stringify(await work())));
    clearInterval(writing);
    const stallMs = Math.max(...rounds.map((round) => round.stallMs));
    report(
      what,
      `${median(rounds.map((round) => round.totalMs)).toFixed(0)} ms; longest stall ${stallMs.toFixed(0)} ms`,
    );
  };
  const campaign = { promotionId, name: "Grande", quantity: 10_000, expiresAt: expiresAt.toISOString() };
  await row("Generating 10,000 codes among a million", () => generatePromotionCodeBatch(token, campaign));
  const batchId = db.get("PromotionCodeBatch", { name: campaign.name }).id;
  await row("Listing them", () => listBatchCodes(token, batchId));
  await row("Exporting them", () => exportBatchCsv(token, batchId));
  await row("List of promotions with its figures", () => listPromotions(token));
  await row("List of campaigns with their counts", () => listBatches(token));
  await row("Promoted prices of 100,000 products, first page", () => listActivePromotionPrices(token));
  await row("Page 2,500", () => listActivePromotionPrices(token, 2500));
  await row("With a search", () => listActivePromotionPrices(token, 1, "miel"));
  await row("Preview of the promotion on all of them", () => getPromotion(token, sale.id, 1));
}

/** A hundred copies of the shop's campaign, of 10,000 codes each. */
async function storeMillionCodes() {
  const db = getDatabaseClient();
  const { id: _, ...campaign } = db.get("PromotionCodeBatch", {});
  db.connection.pragma("cache_size = -1000000");
  db.transaction(() => {
    for (let count = 0; count < 100; count++) {
      const { id } = db.insert("PromotionCodeBatch", { ...campaign, quantityGenerated: 10_000 });
      db.run(sql`
        WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 10000)
        INSERT INTO PromotionCode (id, promotionId, batchId, codeHash, codeEncrypted, codeMasked, expiresAt, createdAt, updatedAt)
        SELECT ${id} || n, ${campaign.promotionId}, ${id}, lower(hex(randomblob(32))), hex(randomblob(32)), '****-ABCD',
          ${campaign.expiresAt}, ${campaign.createdAt}, ${campaign.createdAt} FROM number`);
    }
  });
  db.connection.pragma("cache_size = -16000");
  db.connection.pragma("wal_checkpoint(TRUNCATE)");
  // What still waits for the disk would be counted as the campaign's doing.
  await fsyncFile(getDatabasePath());
  return campaign;
}
