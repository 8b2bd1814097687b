// An image is sent when its bytes differ from its note: the fingerprint of what was last sent or received.
import type { JsonObject } from "../../../shared/untrusted.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { is } from "../../database/layer/index.ts";
import type { ItemTable } from "../appliers/items.ts";
import { aggregateEvent } from "../outgoing/aggregates.ts";
import type { OutgoingModule, Round } from "../outgoing/module.ts";
import { noteTypes, readNote, writeNote } from "../outgoing/notes.ts";
import type { Watched } from "../outgoing/record-kind.ts";
import { inSlices, type Steps } from "../outgoing/slices.ts";
import { syncedOutboxRows } from "../queue/stored-events.ts";
import { itemImageIdentity } from "./image-owners.ts";
import { type ImageEventType, imageDataFingerprint, imageSyncPayloadFingerprint, noImage } from "./image-payload.ts";
import { fileDataUrl, storedImageFingerprint } from "./local-images.ts";

type Identity = JsonObject & { id: string };

interface LocalImage {
  /** It can write a mapping, so it is called in a slice. */
  identify(): Identity;
  /**
   * Null means that the item has no image. Its fingerprint is then `noImage`, and if the cloud
   * holds one, a row with `imageData` null goes out.
   */
  path: string | null;
  updatedAt: Date;
}

/**
 * A changed `imagePath` of a variant marks the product it belongs to. So the ids handed to the
 * reader are product ids, and a marked product is compared together with all its variants.
 */
const watchedProducts: Watched = {
  name: "ProductImage",
  table: "Product",
  markings: [
    { table: "Product", id: "ROW.id", column: "imagePath" },
    { table: "ProductVariant", id: "ROW.productId", column: "imagePath" },
  ],
};

/**
 * A change of the settings is marked under the id of their store. That is why the reader below
 * looks for `storeId` among the ids.
 */
const watchedLogo: Watched = {
  name: "StoreLogo",
  table: "Store",
  markings: [{ table: "CompanySettings", id: "ROW.storeId" }],
};

export const productImageModule = imageModule("PRODUCT_IMAGE_ASSET_V1", watchedProducts, (ids, { storeId }) => {
  const imageOf = (table: ItemTable, item: { id: string; imagePath: string | null; updatedAt: Date }): LocalImage => ({
    identify: () => itemImageIdentity(table, item.id),
    path: item.imagePath,
    updatedAt: item.updatedAt,
  });
  return getDatabaseClient()
    .many("Product", { id: is({ in: ids }) }, { orderBy: { id: "asc" }, with: { variants: true } })
    .filter((product) => product.storeId === storeId)
    .flatMap((product) => [
      imageOf("Product", product),
      ...product.variants.map((variant) => imageOf("ProductVariant", variant)),
    ]);
});

export const storeLogoModule = imageModule("STORE_LOGO_ASSET_V1", watchedLogo, (ids, { storeId, cloudStoreId }) => {
  const settings = ids.includes(storeId) ? getDatabaseClient().one("CompanySettings", { storeId }) : null;
  if (!settings) return [];
  // The logo goes out under the cloud's id of the store, not the local one.
  return [{ identify: () => ({ id: cloudStoreId }), path: settings.logoPath, updatedAt: settings.updatedAt }];
});

function imageModule(
  eventType: ImageEventType,
  watched: Watched,
  read: (ids: string[], round: Round) => LocalImage[],
): OutgoingModule {
  return {
    eventType,
    kinds: [],
    alsoWatched: [watched],
    async sendFiles(round) {
      for (const ids of round.idPages(watched)) await sendImages(eventType, read(ids, round), round);
    },
  };
}

/** Files are read outside the slices, and one at a time. An image that can't be read is passed over. */
async function sendImages(eventType: ImageEventType, images: LocalImage[], round: Round): Promise<void> {
  const fingerprints = new Map<LocalImage, string | null>();
  for (const image of images) fingerprints.set(image, await storedImageFingerprint(image.path));

  function queue(identity: Identity, { updatedAt }: LocalImage, imageData: string | null): void {
    const row = { ...identity, imageData, updatedAt: updatedAt.toISOString() };
    const event = aggregateEvent(eventType, round.cloudStoreId, { id: identity.id, row });
    // The fingerprint is taken from the data being sent, not from the earlier comparison, so it
    // stays right if the file changed in between. A removal gives `NONE`.
    round.queue({ ...event, projectionFingerprint: imageDataFingerprint(imageData) ?? undefined });
  }

  // A slice can't await a file, so it only lists what must be read. The whole image is loaded
  // afterwards, and only if it differs or the round is forced.
  const toRead: [Identity, LocalImage, string][] = [];
  function* compare(): Steps {
    for (const [image, fingerprint] of fingerprints) {
      if (!fingerprint) continue;
      const identity = image.identify();
      // A forced round skips the comparison, so no note is written on this path either.
      if (round.isForced || isUnknownToCloud(eventType, identity.id, fingerprint, round)) {
        if (image.path) toRead.push([identity, image, image.path]);
        else queue(identity, image, null);
      }
      yield;
    }
  }
  await inSlices(compare());

  for (const [identity, image, path] of toRead) {
    const imageData = await fileDataUrl(path);
    // The digest alone does not prove that the file can be sent: its type may be unsupported, or
    // it may have gone since. Nothing is queued or noted then, so a later round compares it again.
    if (imageData) queue(identity, image, imageData);
  }
}

/** Without a note, the last confirmed event tells what the cloud holds. Without that too, it holds no image. */
function isUnknownToCloud(eventType: ImageEventType, aggregateId: string, fingerprint: string, round: Round): boolean {
  const noteType = noteTypes.image(eventType);
  const noted = readNote(noteType, aggregateId);
  if (noted !== null) return noted !== fingerprint;
  const [confirmed] = syncedOutboxRows({ eventType, aggregateId, cloudStoreId: round.cloudStoreId }, {});
  // An item without note, confirmed event or image has `NONE` on both sides, so it is noted and
  // not sent. With a file it has `SHA256:…`, which differs, so it is sent. A confirmed payload
  // that yields no fingerprint gives null, which differs too.
  if (fingerprint !== (confirmed ? imageSyncPayloadFingerprint(confirmed.payloadJson) : noImage)) return true;
  // With this note the next comparison ends at `noted` and needs no look at the outbox.
  writeNote(noteType, aggregateId, fingerprint);
  return false;
}
