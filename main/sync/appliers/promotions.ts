/*
 * Applies a promotions snapshot by writing its promotions, code batches and codes into the local
 * tables. Each received id is turned into a local one, then the row is upserted and the pair of
 * ids remembered, so that rows further down the chain can find their parent. Targets are replaced
 * together with their promotion, and each code ends with a new count of its redemptions. That
 * count reads the stored code, so the code must be written before it runs.
 */
import { getDatabaseClient } from "../../database/client.ts";
import { requiredMappedId } from "../identity/dependencies.ts";
import { rememberCloudEntityId } from "../identity/entity-map.ts";
import { optionalLinks } from "../identity/optional-links.ts";
import { openEnvelope, type ReceivedEvent, type ReceivedRow, receivedRows, rowsTagged } from "./received-event.ts";
import { date, fieldsOf, localIdOf, synced, writeRecord } from "./row-writing.ts";

/**
 * The three passes go from parent to child, whatever order the rows have in the envelope: a batch
 * needs the mapping of its promotion, and a code needs those of both.
 */
export function applyPromotions(event: ReceivedEvent): void {
  const { storeId, rows } = openEnvelope(event, "PROMOTIONS_SNAPSHOT_V1");
  for (const row of rowsTagged("PROMOTION", rows)) applyPromotion(row, storeId);
  for (const row of rowsTagged("PROMOTION_CODE_BATCH", rows)) applyCodeBatch(row, storeId);
  for (const row of rowsTagged("PROMOTION_CODE", rows)) applyCode(row, storeId);
}

const promotionFields = [
  "name",
  "description",
  "type",
  "triggerType",
  "status",
  "scope",
  "discountType",
  "discountValue",
  "minCartSubtotalCents",
  "startsAt",
  "endsAt",
  "active",
  "priority",
  "stackPolicy",
  "requiresManager",
  "percentageBps",
  "amountCents",
  "specialPriceCents",
  "buyQuantity",
  "getQuantity",
  "minQuantity",
  "archivedAt",
] as const;

function applyPromotion(row: ReceivedRow, storeId: string): void {
  const db = getDatabaseClient();
  const promotionId = localIdOf("Promotion", row);
  const fields = fieldsOf("Promotion", row, promotionFields);
  const links = optionalLinks("Promotion", promotionId, row, { storeId });
  writeRecord("Promotion", row, promotionId, { ...fields, ...links, ...synced }, { storeId });
  // Targets are replaced as a whole, so one that the sender removed goes away here too. An absent
  // list counts as empty and leaves the promotion without targets.
  db.delete("PromotionTarget", { promotionId });
  for (const target of receivedRows(row.targets)) {
    const targetLinks = optionalLinks("PromotionTarget", target.id, target, { storeId });
    db.insert("PromotionTarget", { id: target.id, promotionId, ...targetLinks, createdAt: date(target.createdAt) });
    rememberCloudEntityId("PromotionTarget", target.id, target.id);
  }
}

function applyCodeBatch(row: ReceivedRow, storeId: string): void {
  const promotionId = requiredMappedId("Promotion", row.promotionId, { storeId });
  const fields = fieldsOf("PromotionCodeBatch", row, [
    "name",
    "description",
    "status",
    "generationMode",
    "prefix",
    "quantityGenerated",
    "usagePolicy",
    "maxRedemptionsPerCode",
    "startsAt",
    "expiresAt",
    "archivedAt",
  ]);
  writeRecord("PromotionCodeBatch", row, localIdOf("PromotionCodeBatch", row), { ...fields, promotionId });
}

function applyCode(row: ReceivedRow, storeId: string): void {
  const fields = fieldsOf("PromotionCode", row, [
    "codeHash",
    "codeMasked",
    "status",
    "startsAt",
    "expiresAt",
    "maxRedemptions",
  ]);
  const { codeHash } = fields;
  // An unmapped code that has the hash of a local one is written to that row instead of becoming a
  // second one.
  const id = localIdOf("PromotionCode", row, { codeHash });
  const promotionId = requiredMappedId("Promotion", row.promotionId, { storeId });
  const batchId = requiredMappedId("PromotionCodeBatch", row.batchId, { storeId, promotionId });
  // Read before the write below, which sets codeEncrypted on updates too.
  const known = getDatabaseClient().one("PromotionCode", { id });
  // The workstation that made a code can still show it after the code has come back from another workstation.
  const codeEncrypted = id === row.id && known?.codeHash === codeHash ? known.codeEncrypted : null;
  const links = optionalLinks("PromotionCode", id, row, { storeId });
  writeRecord("PromotionCode", row, id, { ...fields, ...links, promotionId, batchId, codeEncrypted });
  // redeemedCount is left out of the fields above, so the local count survives the write and can
  // be compared with the sender's.
  countRedemptions(id, Number(row.redeemedCount));
}

/**
 * A code has been used as often as its redemptions say, or more often if those of some sales have not arrived. A code that
 * is used up stays so, whatever version of it arrives.
 */
export function countRedemptions(promotionCodeId: string, knownCount = 0): void {
  const db = getDatabaseClient();
  const { redeemedCount, maxRedemptions, status } = db.get("PromotionCode", { id: promotionCodeId });
  const arrivedCount = db.count("PromotionCodeRedemption", { promotionCodeId });
  // With 2 stored, 1 from the sender and 3 redemptions here, the count is 3. If maxRedemptions is
  // 3, an ACTIVE code then becomes REDEEMED; any other status is kept.
  const count = Math.max(redeemedCount, knownCount, arrivedCount);
  const isUsedUp = status === "ACTIVE" && count >= maxRedemptions;
  db.update("PromotionCode", { id: promotionCodeId }, { redeemedCount: count, status: isUsedUp ? "REDEEMED" : status });
}
