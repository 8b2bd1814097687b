// Generating a campaign: the only moment at which all its codes leave the service in plain text.
import { z } from "zod";
import { requireAuthToChange } from "../../access/session/session.ts";
import { now } from "../../runtime/clock.ts";
import { AppError } from "../../runtime/errors.ts";
import { idSchema, instantSchema, optionalText, requiredText } from "../../runtime/schemas.ts";
import { loadPromotion } from "../promotions/promotions.ts";
import { buildCsv } from "./campaign-csv.ts";
import type { PromotionCodeBatchDto } from "./campaign-figures.ts";
import { storeCampaign } from "./campaign-storage.ts";
import { readBatch } from "./campaigns.ts";

export interface GeneratedPromotionCode {
  code: string;
  codeMasked: string;
  expiresAt: string;
  maxRedemptions: number;
}

export interface PromotionCodeBatchGeneration {
  batch: PromotionCodeBatchDto;
  /** In the order in which `listBatchCodes` lists them. */
  generatedCodes: GeneratedPromotionCode[];
  csvFileName: string;
  csvContent: string;
}

/**
 * Checked apart from the schema, so that a larger quantity gets its own error code instead of a
 * general validation error.
 */
const maxQuantity = 10_000;

const generateBatchSchema = z.object({
  promotionId: idSchema,
  name: requiredText("Nom"),
  description: optionalText().default(null),
  quantity: z.int().positive(),
  prefix: optionalText(24).default(null),
  startsAt: instantSchema.nullable().default(null),
  expiresAt: instantSchema,
  usagePolicy: z.enum(["SINGLE_USE", "LIMITED_USE"]).default("SINGLE_USE"),
  maxRedemptionsPerCode: z.int().min(1).max(100).default(1),
});
/**
 * What a caller sends, before the defaults: the promotion, name, quantity and expiry are enough.
 */
export type GenerateBatchInput = z.input<typeof generateBatchSchema>;

export async function generatePromotionCodeBatch(
  token: string,
  input: GenerateBatchInput,
): Promise<PromotionCodeBatchGeneration> {
  // The reply contains the campaign, so the right to read is demanded too, before anything is
  // stored.
  const session = requireAuthToChange(token, "promotions.create", "promotions.read");
  const campaign = generateBatchSchema.parse(input);
  // From here to the quantity check nothing is written, so a refusal leaves nothing to remove.
  assertWindow(campaign.startsAt, campaign.expiresAt);
  if (loadPromotion(session.storeId, campaign.promotionId).triggerType !== "CODE") {
    throw new AppError("PROMOTION_TRIGGER_INVALID", "La promotion doit être de type code pour générer des codes.");
  }
  if (campaign.quantity > maxQuantity) {
    throw new AppError("PROMOTION_CODE_QUANTITY_LIMIT", "La quantité maximale par campagne est de 10 000 codes.");
  }

  const { batchId, codes } = await storeCampaign(session, campaign);
  const batch = readBatch(session.storeId, batchId);
  // Taken from the campaign as read back, not from the input, because its expiry is limited by the
  // promotion: a campaign until 2099 on a promotion that ends in 2098 gives 2098 here and in the
  // CSV.
  const terms = { expiresAt: batch.expiresAt.toISOString(), maxRedemptions: batch.maxRedemptionsPerCode };
  // Leaves out the lookup key that each drawn code also carries.
  const generatedCodes = codes.map(({ code, codeMasked }) => ({ code, codeMasked, ...terms }));
  const csv = buildCsv(batch.promotionName, batch.name, generatedCodes);
  return { batch, generatedCodes, csvFileName: csv.fileName, csvContent: csv.content };
}

/**
 * An expiry equal to the present moment or to the start is refused. A missing start skips the
 * second check, and a start in the past is accepted.
 */
function assertWindow(startsAt: Date | null, expiresAt: Date): void {
  const invalid = (message: string) => new AppError("PROMOTION_CODE_EXPIRY_INVALID", message);
  if (expiresAt <= now()) throw invalid("La date d’expiration doit être dans le futur.");
  if (startsAt && startsAt >= expiresAt) throw invalid("La date d’expiration doit être postérieure au début.");
}
