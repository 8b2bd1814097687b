// Before a push, each inline image goes to the cloud's storage, and its event is rewritten to name the asset.
import { isDeepStrictEqual } from "node:util";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { recordOrEmpty, stringValue } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { readStorageUrl } from "../connection/api-url.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { sha256 } from "../contract/digests.ts";
import { parseOutboxPayload } from "../queue/outbox.ts";
import type { OutboxRow } from "../queue/rows.ts";
import { type CloudLink, cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { exchange, NoReplyError } from "../transport/http.ts";
import { isConfirmed } from "../transport/reply.ts";
import {
  type CloudImageAsset,
  decodeSyncImageData,
  isImageEventType,
  onlyRowOf,
  parseCloudImageAsset,
} from "./image-payload.ts";

/**
 * Splits a batch of outbox rows into those ready to be pushed and those whose image could not be
 * prepared, each with its error. Rows without an image event pass straight through. An image row
 * is parsed, its picture is announced to the cloud API, sent to the storage address from the
 * reply, then confirmed with the API. Only after that is the stored row rewritten, so a failure at
 * any step leaves its image data in the queue.
 */
export interface FailedUpload {
  row: OutboxRow;
  error: unknown;
}

/**
 * An image that can't be uploaded keeps no other event back. Each row is stored as soon as its upload is confirmed, so a
 * later failure does not cost that upload again.
 */
export async function prepareOutboxImageAssets(settings: CloudSettings, rows: readonly OutboxRow[]) {
  const ready: OutboxRow[] = [];
  const failed: FailedUpload[] = [];
  for (const row of rows) {
    // Only a missing reply counts as an outage. An image that is refused or invalid fails alone,
    // and the next one is still tried.
    const outage = failed.find(({ error }) => error instanceof NoReplyError);
    if (!isImageEventType(row.eventType)) ready.push(row);
    // Every further image would wait for the whole time-out.
    else if (outage) failed.push({ row, error: outage.error });
    else {
      // One upload at a time, so that an outage is known before the next image starts. Both
      // outcomes are handled here, so a rejection never ends the loop.
      await withAsset(settings, row).then(
        (prepared) => ready.push(prepared),
        (error) => failed.push({ row, error }),
      );
    }
  }
  return { ready, failed };
}

async function withAsset(settings: CloudSettings, outboxRow: OutboxRow): Promise<OutboxRow> {
  const payload = parseOutboxPayload(outboxRow);
  const row = onlyRowOf(payload);
  if (!row) throw new AppError("SYNC_IMAGE_EVENT_INVALID", "Événement image invalide.");
  const { imageData, ...members } = row;
  // A null image has nothing to upload, and a row with a valid asset was rewritten by an earlier
  // pass. Both go out as they are.
  if (imageData === null || parseCloudImageAsset(row.asset)) return outboxRow;
  if (typeof imageData !== "string") throw new AppError("SYNC_IMAGE_EVENT_INVALID", "Données image absentes.");
  const asset = await prepareCloudImageAsset(settings, imageData, outboxRow.eventType);
  // The image data was split off above, so the new payload holds the asset in its place. The hash
  // must be taken from this very string, since both are stored together.
  const payloadJson = canonicalJson({ ...recordOrEmpty(payload), rows: [{ ...members, asset }] });
  const rewritten = { payloadJson, payloadHash: sha256(payloadJson) };
  return getDatabaseClient().updateOne("SyncOutbox", { id: outboxRow.id }, rewritten);
}

async function prepareCloudImageAsset(settings: CloudSettings, imageData: string, eventType: string) {
  if (!settings.apiUrl) throw new AppError("CLOUD_API_NOT_CONFIGURED", "URL API Cloud absente pour envoyer l’image.");
  const link = await storedLink(settings);
  const { bytes, metadata } = decodeSyncImageData(imageData);
  const intent = await requestUpload(link, { ...metadata, eventType });
  const asset = parseCloudImageAsset(intent.asset);
  // Only the asset id is taken from the cloud. Every other member must equal what was read from
  // the local image, and this is checked before the shortcut for an image that is already
  // uploaded.
  if (!asset || !isDeepStrictEqual(asset, { ...metadata, assetId: asset.assetId })) {
    throw new AppError("CLOUD_R2_ASSET_INVALID", "L’API Cloud a retourné des métadonnées R2 incohérentes.");
  }
  if (intent.alreadyUploaded === true) return asset;
  const uploadUrl = readStorageUrl(link.apiUrl, intent.uploadUrl);
  // The same digest in another notation: 64 hex digits are 32 bytes, which give 44 base64
  // characters. The storage checks the received bytes against this header.
  const checksum = Buffer.from(asset.sha256, "hex").toString("base64");
  if (!uploadUrl || stringValue(intent.checksumSha256Base64) !== checksum) {
    throw new AppError("CLOUD_R2_UPLOAD_PREPARE_FAILED", "URL ou checksum R2 absent.");
  }
  await upload(uploadUrl, bytes, { "Content-Type": asset.contentType, "x-amz-checksum-sha256": checksum });
  await completeUpload(link, asset);
  return asset;
}

async function requestUpload(link: CloudLink, body: object) {
  const reply = await cloudRequest(link, "/assets/upload-intents", { body, timeout: "bulk" });
  if (isConfirmed(reply)) return reply.body;
  // A 404 gets its own error code, so that a server without these routes can be told from a
  // refused image.
  if (reply.status === 404) {
    throw new AppError(
      "CLOUD_R2_ROUTE_UNAVAILABLE",
      "La version déployée du serveur Cloud ne fournit pas encore les routes Cloudflare R2 requises.",
    );
  }
  throw new AppError(
    "CLOUD_R2_UPLOAD_PREPARE_FAILED",
    reply.message ?? `Préparation R2 refusée (HTTP ${reply.status}).`,
  );
}

/** The storage is another host: it must never see the device's token. */
async function upload(url: string, bytes: Buffer, headers: Record<string, string>): Promise<void> {
  const request = { method: "PUT", headers, body: new Uint8Array(bytes) };
  const { ok, status } = await exchange(url, request, "bulk", (response) => response);
  if (!ok) throw new AppError("CLOUD_R2_UPLOAD_FAILED", `Cloudflare R2 a refusé l’image (HTTP ${status}).`);
}

async function completeUpload(link: CloudLink, asset: CloudImageAsset): Promise<void> {
  const reply = await cloudRequest(link, `/assets/${asset.assetId}/complete`, { body: {}, timeout: "bulk" });
  // A confirmed reply is not enough: it must also repeat the same asset. One that is absent or
  // malformed fails the comparison too, and the row keeps its image data.
  if (isConfirmed(reply) && isDeepStrictEqual(parseCloudImageAsset(reply.body.asset), asset)) return;
  throw new AppError(
    "CLOUD_R2_UPLOAD_VERIFY_FAILED",
    reply.message ?? `Vérification R2 refusée (HTTP ${reply.status}).`,
  );
}
