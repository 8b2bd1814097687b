// Drawing, encrypting and storing the codes of a new campaign. Runs in a worker thread. A sale waits while the
// transaction holds the write lock, so everything that can be done before it is.

import type { Row } from "../../../schema/tables.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { newId, sql } from "../../database/layer/index.ts";
import { encryptPromotionCode } from "./code-cipher.ts";
import { type DrawnCode, generatePromotionCodes } from "./code-drawing.ts";

export interface NewCampaign
  extends Pick<
    Row<"PromotionCodeBatch">,
    | "promotionId"
    | "name"
    | "description"
    | "prefix"
    | "startsAt"
    | "expiresAt"
    | "usagePolicy"
    | "maxRedemptionsPerCode"
  > {
  storeId: string;
  userId: string;
  quantity: number;
}

export function storeCampaign(campaign: NewCampaign, key: Uint8Array): { batchId: string; codes: DrawnCode[] } {
  const db = getDatabaseClient();
  const { storeId, userId, quantity: quantityGenerated, ...fields } = campaign;
  const { promotionId, prefix } = fields;
  const codes = generatePromotionCodes(
    quantityGenerated,
    prefix,
    (codeHash) => db.count("PromotionCode", { codeHash }) > 0,
  );
  const rows = JSON.stringify(
    codes.map(({ code, codeHash, codeMasked }) => [newId(), codeHash, encryptPromotionCode(code, key), codeMasked]),
  );
  return transaction(() => {
    const batch = db.insert("PromotionCodeBatch", {
      ...fields,
      status: "ACTIVE",
      quantityGenerated,
      createdByUserId: userId,
      updatedByUserId: userId,
    });
    db.run(sql`
      INSERT INTO PromotionCode (id, codeHash, codeEncrypted, codeMasked, promotionId, batchId, status, startsAt,
        expiresAt, maxRedemptions, redeemedCount, createdAt, updatedAt)
      SELECT value ->> 0, value ->> 1, value ->> 2, value ->> 3, ${promotionId}, ${batch.id}, 'ACTIVE', ${batch.startsAt},
        ${batch.expiresAt}, ${batch.maxRedemptionsPerCode}, 0, ${batch.createdAt}, ${batch.createdAt}
      FROM json_each(${rows})`);
    writeAuditLog({
      storeId,
      userId,
      action: "promotionCodes.batchGenerated",
      entityType: "PromotionCodeBatch",
      entityId: batch.id,
      metadata: { promotionId, quantityGenerated, prefix },
    });
    return { batchId: batch.id, codes };
  });
}
