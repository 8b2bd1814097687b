// A promotion code is found by the digest of its letters and digits, however the cashier typed it.
import { createHash } from "node:crypto";
import { getDatabaseClient } from "../../database/client.ts";
import { promotionInclude, type StoredPromotionCode } from "../promotions/promotion-records.ts";

export const normalizePromotionCode = (code: string): string => code.toUpperCase().replaceAll(/[^A-Z0-9]/g, "");

/** The value of `PromotionCode.codeHash` for a code, normalised or as typed. */
export const hashPromotionCode = (code: string): string =>
  createHash("sha256").update(normalizePromotionCode(code)).digest("hex");

/** Whether the store has such a code, also one that can't be used any more. */
export const isPromotionCode = (storeId: string, code: string): boolean =>
  getDatabaseClient().one("PromotionCode", { codeHash: hashPromotionCode(code), promotion: { storeId } }) !== null;

export const findPromotionCodeByHash = (storeId: string, codeHash: string): StoredPromotionCode | null =>
  getDatabaseClient().one(
    "PromotionCode",
    { codeHash, promotion: { storeId } },
    { with: { batch: true, promotion: { with: promotionInclude } } },
  );
