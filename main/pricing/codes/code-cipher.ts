// A promotion code as it is stored for revealing it later.
import { decryptText, encryptText } from "../../runtime/encryption.ts";

export const encryptPromotionCode = encryptText;

export const decryptPromotionCode = (payload: string, key: Uint8Array): string =>
  decryptText(payload, key, "promotion code");
