// An image event has one row. On this workstation the row holds the image as a data URL (`imageData`). On the wire it
// names an asset of the cloud's storage (`asset`).
import { z } from "zod";
import { imageTypes, maxImageBytes } from "../../../shared/catalog/image-limits.ts";
import { bytesOf, imageTypeOf } from "../../../shared/catalog/image-pixels.ts";
import { hashValue, isRecord, type JsonObject, readJson } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";
import { sha256 } from "../contract/digests.ts";

export const imageEventTypes = ["PRODUCT_IMAGE_ASSET_V1", "STORE_LOGO_ASSET_V1"] as const;
export type ImageEventType = (typeof imageEventTypes)[number];

export const isImageEventType = (type: string): type is ImageEventType => imageEventTypes.some((one) => one === type);

export const dataUrlOf = (contentType: string, bytes: Buffer): string =>
  `data:${contentType};base64,${bytes.toString("base64")}`;

const text = z.string().trim();
const assetSchema = z.object({
  assetId: text.regex(/^asset_[0-9a-f]{32}$/),
  sha256: text.toLowerCase().regex(/^[0-9a-f]{64}$/),
  contentType: text.toLowerCase().pipe(z.enum(imageTypes)),
  sizeBytes: z.int().min(1).max(maxImageBytes),
});
export type CloudImageAsset = z.output<typeof assetSchema>;

export const parseCloudImageAsset = (value: unknown): CloudImageAsset | null =>
  assetSchema.safeParse(value).data ?? null;

function readDataUrl(imageData: string): { declaredType: string; bytes: Buffer } | null {
  const [, type, base64] = /^data:(image\/(?:png|jpe?g|webp|gif));base64,([a-z0-9+/=]+)$/i.exec(imageData) ?? [];
  return type && base64 ? { declaredType: type.toLowerCase(), bytes: Buffer.from(base64, "base64") } : null;
}

/** The bytes of an inline image, and what the cloud is told about them. */
export function decodeSyncImageData(imageData: string): { bytes: Buffer; metadata: Omit<CloudImageAsset, "assetId"> } {
  const image = readDataUrl(imageData);
  const contentType = imageTypes.find((type) => type === image?.declaredType);
  if (!image || !contentType) {
    throw new AppError(
      "SYNC_IMAGE_INVALID",
      "Image à synchroniser invalide. Formats acceptés: PNG, JPEG, WebP et GIF.",
    );
  }
  const { bytes } = image;
  if (bytes.length === 0 || bytes.length > maxImageBytes) {
    throw new AppError("SYNC_IMAGE_TOO_LARGE", "Image à synchroniser trop lourde. Limite: 5 Mo.");
  }
  if (imageTypeOf(bytesOf(bytes)) !== contentType) {
    throw new AppError("SYNC_IMAGE_SIGNATURE_INVALID", "Le contenu de l’image ne correspond pas à son type MIME.");
  }
  return { bytes, metadata: { sha256: sha256(bytes), contentType, sizeBytes: bytes.length } };
}

/** Null unless the payload has exactly one row. */
export function onlyRowOf(payload: unknown): JsonObject | null {
  const rows = isRecord(payload) ? payload.rows : null;
  return Array.isArray(rows) && rows.length === 1 && isRecord(rows[0]) ? rows[0] : null;
}

/** A fingerprint tells whether two images have the same bytes. This one stands for no image. */
export const noImage = "NONE";
/** No image has this one. It stands for what the cloud holds while that is not known. */
export const unknownImage = "UNKNOWN";

export const fingerprintOfDigest = (digest: string): string => `SHA256:${digest}`;

export function imageDataFingerprint(imageData: unknown): string | null {
  if (imageData === null) return noImage;
  const image = typeof imageData === "string" ? readDataUrl(imageData) : null;
  return image && fingerprintOfDigest(sha256(image.bytes));
}

/** The same for both forms of the payload. */
export function imageSyncPayloadFingerprint(payloadJson: string): string | null {
  const row = onlyRowOf(readJson(payloadJson));
  const digest = isRecord(row?.asset) ? hashValue(row.asset.sha256) : null;
  return digest ? fingerprintOfDigest(digest) : imageDataFingerprint(row?.imageData);
}
