// Storing a new campaign with its codes.
import { setImmediate as yieldToOthers } from "node:timers/promises";
import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import type { SessionContext } from "../../access/session/session.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { increment } from "../../database/layer/index.ts";
import { type DrawnCode, generatePromotionCodes } from "./code-drawing.ts";
import { encryptPromotionCode, loadPromotionCodeKey } from "./promotion-code-key.ts";

type Batch = Row<"PromotionCodeBatch">;

export interface NewCampaign
  extends Pick<
    Batch,
    | "promotionId"
    | "name"
    | "description"
    | "prefix"
    | "startsAt"
    | "expiresAt"
    | "usagePolicy"
    | "maxRedemptionsPerCode"
  > {
  quantity: number;
}

// Each code changes another page of the index of lookup keys. Among a million codes, 10,000 in one transaction write
// 45 MB, and no sale could be recorded meanwhile.
const codesPerTransaction = 250;

/**
 * The campaign is a draft, whose codes no till accepts, until the last of them is stored. A failure removes it again;
 * only the end of the process in between leaves the draft.
 */
export async function storeCampaign(
  { storeId, userId }: SessionContext,
  { quantity, ...fields }: NewCampaign,
): Promise<{ batchId: string; codes: DrawnCode[] }> {
  const db = getDatabaseClient();
  const batch = db.insert("PromotionCodeBatch", {
    ...fields,
    status: "DRAFT",
    createdByUserId: userId,
    updatedByUserId: userId,
  });
  const { id, promotionId, prefix } = batch;
  const codes: DrawnCode[] = [];
  try {
    while (codes.length < quantity) {
      if (codes.length > 0) await yieldToOthers();
      codes.push(...addCodes(batch, Math.min(codesPerTransaction, quantity - codes.length)));
    }
    transaction(() => {
      db.updateOne("PromotionCodeBatch", { id }, { status: "ACTIVE" });
      writeAuditLog({
        storeId,
        userId,
        action: "promotionCodes.batchGenerated",
        entityType: "PromotionCodeBatch",
        entityId: id,
        metadata: { promotionId, quantityGenerated: quantity, prefix },
      });
    });
  } catch (error) {
    db.delete("PromotionCodeBatch", { id });
    throw error;
  }
  return { batchId: id, codes };
}

/** Draws codes for a campaign and stores them, each as its lookup key, its mask and its encrypted text. */
export function addCodes(batch: Batch, quantity: number): DrawnCode[] {
  const db = getDatabaseClient();
  const key = loadPromotionCodeKey();
  // With the same time on all of them, their ids alone keep them in the order of generation.
  const { id: batchId, promotionId, startsAt, expiresAt, maxRedemptionsPerCode: maxRedemptions, createdAt } = batch;
  const common = { batchId, promotionId, startsAt, expiresAt, maxRedemptions, createdAt };
  return transaction(() => {
    const codes = generatePromotionCodes(
      quantity,
      batch.prefix,
      (codeHash) => db.count("PromotionCode", { codeHash }) > 0,
    );
    for (const { code, codeHash, codeMasked } of codes) {
      db.insert("PromotionCode", { ...common, codeHash, codeMasked, codeEncrypted: encryptPromotionCode(code, key) });
    }
    db.updateOne("PromotionCodeBatch", { id: batchId }, { quantityGenerated: increment(quantity) });
    return codes;
  });
}
