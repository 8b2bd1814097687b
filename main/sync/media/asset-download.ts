// A received image event names an asset. The asset is downloaded, verified and put back into the event as a data URL.
import { readFileSync } from "node:fs";
import { mkdir, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { isDeepStrictEqual } from "node:util";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { bytesOf, imageTypeOf } from "../../../shared/catalog/image-pixels.ts";
import { type JsonObject, readJson, recordOrEmpty } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";
import { privateDirectory } from "../../runtime/files.ts";
import { getDataDirectory } from "../../runtime/profile.ts";
import type { ReceivedEvent } from "../appliers/received-event.ts";
import { readStorageUrl } from "../connection/api-url.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { sha256 } from "../contract/digests.ts";
import { enabledIncomingEventTypes } from "../contract/event-types.ts";
import { type CloudLink, cloudRequest, storedLink } from "../transport/cloud-request.ts";
import { exchange } from "../transport/http.ts";
import { isConfirmed } from "../transport/reply.ts";
import { type CloudImageAsset, dataUrlOf, isImageEventType, onlyRowOf, parseCloudImageAsset } from "./image-payload.ts";

interface Item {
  eventType: string;
  payload: JsonObject;
}

/** A malformed image event has none. It is stored as it is and refused on its own, so the journal moves past it. */
const assetOf = ({ eventType, payload }: Item): CloudImageAsset | null =>
  isImageEventType(eventType.trim()) ? parseCloudImageAsset(onlyRowOf(payload)?.asset) : null;

/** The images of a disabled module stay in the cloud until it is enabled. */
const wantedAssets = ({ modulesJson }: CloudSettings) => {
  const enabledTypes: string[] = enabledIncomingEventTypes(modulesJson);
  return (item: Item) => (enabledTypes.includes(item.eventType.trim()) ? assetOf(item) : null);
};

const withImageData = <I extends Item>(item: I, imageData: string): I => ({
  ...item,
  payload: { ...item.payload, rows: [{ ...onlyRowOf(item.payload), imageData }] },
});

/**
 * Downloads the images of all items, then lets `use` go through the items once. A page can hold 250 MB of images, so
 * they wait on disk and each is read when its item is reached. The caller holds the single flight. An image that the
 * cloud refuses is left out, unless it is `required`: it is asked for again when its event is applied.
 */
export async function hydrateCloudImageAssets<I extends Item, T>(
  settings: CloudSettings,
  items: readonly I[],
  use: (hydrated: Iterable<I>) => T | Promise<T>,
  { required = false } = {},
): Promise<T> {
  const folder = path.join(getDataDirectory(), ".cloud-downloads");
  const fileOf = (asset: CloudImageAsset) => path.join(folder, `${asset.assetId}-${asset.sha256}`);
  const wantedAssetOf = wantedAssets(settings);
  const assets = new Map(items.flatMap((item) => wantedAssetOf(item) ?? []).map((asset) => [fileOf(asset), asset]));
  const isConnected = settings.apiUrl && settings.encryptedDeviceToken;
  if (assets.size === 0 || !isConnected) return use(items);
  const link = await storedLink(settings);

  function* hydrated(): Generator<I> {
    for (const item of items) {
      const asset = wantedAssetOf(item);
      yield asset && assets.has(fileOf(asset))
        ? withImageData(item, dataUrlOf(asset.contentType, readFileSync(fileOf(asset))))
        : item;
    }
  }

  await mkdir(folder, privateDirectory);
  try {
    for (const [file, asset] of assets) {
      const bytes = await downloadAsset(link, asset).catch((error) => {
        if (required || !(error instanceof AppError)) throw error;
      });
      if (bytes) await writeFile(file, bytes);
      else assets.delete(file);
    }
    return await use(hydrated());
  } finally {
    // What stays behind goes with the next page's images.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

/**
 * For a row of the queues, which has lost its image once it was uploaded or applied, or which was received while its
 * module was disabled.
 */
export async function hydrateStoredEvent<E extends ReceivedEvent>(settings: CloudSettings, event: E): Promise<E> {
  // Parsing several megabytes only to look would hold up the till.
  if (!isImageEventType(event.changeType) || event.payloadJson.includes('"imageData":"')) return event;
  const payload = recordOrEmpty(readJson(event.payloadJson));
  const withImage = ([item]: Iterable<Item>) => ({ ...event, payloadJson: canonicalJson(item?.payload) });
  return hydrateCloudImageAssets(settings, [{ eventType: event.changeType, payload }], withImage, { required: true });
}

const invalidDownload = (message: string) => new AppError("CLOUD_R2_DOWNLOAD_INVALID", message);

async function downloadAsset(link: CloudLink, asset: CloudImageAsset): Promise<Buffer> {
  const url = await requestDownload(link, asset);
  const bytes = await exchange(url, {}, "bulk", (response) => readBoundedImageResponse(response, asset.sizeBytes));
  if (bytes instanceof AppError) throw bytes;
  if (
    bytes.length !== asset.sizeBytes ||
    imageTypeOf(bytesOf(bytes)) !== asset.contentType ||
    sha256(bytes) !== asset.sha256
  ) {
    throw invalidDownload("L’image R2 a échoué la vérification de taille, type ou SHA-256.");
  }
  return bytes;
}

async function requestDownload(link: CloudLink, asset: CloudImageAsset): Promise<string> {
  const reply = await cloudRequest(link, `/assets/${asset.assetId}/download`, { timeout: "bulk" });
  const url = readStorageUrl(link.apiUrl, reply.body?.downloadUrl);
  if (url && isConfirmed(reply) && isDeepStrictEqual(parseCloudImageAsset(reply.body.asset), asset)) return url;
  const message = reply.message ?? `Téléchargement R2 refusé (HTTP ${reply.status}).`;
  throw new AppError("CLOUD_R2_DOWNLOAD_PREPARE_FAILED", message);
}

/** A refusal is returned: thrown inside the exchange, it would count as a broken connection. */
async function readBoundedImageResponse(response: Response, sizeBytes: number): Promise<Buffer | AppError> {
  if (!response.ok) {
    const message = `Cloudflare R2 a refusé le téléchargement (HTTP ${response.status}).`;
    return new AppError("CLOUD_R2_DOWNLOAD_FAILED", message);
  }
  const announced = Number.parseInt(response.headers.get("content-length") ?? "", 10);
  if (!Number.isNaN(announced) && announced !== sizeBytes) return invalidDownload("Taille R2 inattendue.");
  if (!response.body) return invalidDownload("Cloudflare R2 a retourné une réponse vide.");
  const pieces: Uint8Array[] = [];
  let length = 0;
  for await (const piece of response.body) {
    length += piece.length;
    if (length > sizeBytes) return invalidDownload("Cloudflare R2 a retourné une image plus lourde que prévu.");
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
