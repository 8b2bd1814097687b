// A received image becomes a file before the transaction, which then only stores its path.
import { withCatalogImageChanges } from "../../catalog/images/image-changes.ts";
import { AppError } from "../../runtime/errors.ts";
import { type Applier, type EventFiles, openEnvelope, type ReceivedEvent } from "../appliers/received-event.ts";
import { date } from "../appliers/row-writing.ts";
import { noteTypes, writeNote } from "../outgoing/notes.ts";
import { ownerOfReceivedImage } from "./image-owners.ts";
import { type ImageEventType, imageDataFingerprint } from "./image-payload.ts";

const invalidEvent = () => new AppError("CLOUD_R2_ASSET_INVALID", "Événement image Cloud invalide.");

export function openImageEvent(event: ReceivedEvent, type: ImageEventType) {
  const { rows, ...stores } = openEnvelope(event, type);
  const [row, second] = rows;
  if (!row || second) throw invalidEvent();
  return { row, owner: ownerOfReceivedImage(type, row, { ...stores, sourceDeviceId: event.sourceDeviceId }) };
}

/** If `apply` throws, the new file is removed. If it returns, the old one is. */
export async function withReceivedImage<T>(
  event: ReceivedEvent,
  type: ImageEventType,
  apply: (files: EventFiles) => T,
): Promise<T> {
  const { row, owner } = openImageEvent(event, type);
  if (!owner) return apply([]);
  const { imageData } = row;
  // Only null removes an image. A row whose asset is unusable must not.
  if (imageData !== null && typeof imageData !== "string") throw invalidEvent();
  return withCatalogImageChanges([{ imageData, scope: owner.scope, currentPath: owner.currentPath }], apply);
}

const imageApplier =
  (type: ImageEventType): Applier =>
  (event, [path = null]) => {
    const { row, owner } = openImageEvent(event, type);
    if (!owner) return;
    owner.setImage(path, row.updatedAt ? date(row.updatedAt) : undefined);
    const fingerprint = imageDataFingerprint(row.imageData);
    if (fingerprint) for (const id of owner.aggregateIds) writeNote(noteTypes.image(type), id, fingerprint);
  };

export const applyProductImage = imageApplier("PRODUCT_IMAGE_ASSET_V1");
export const applyStoreLogo = imageApplier("STORE_LOGO_ASSET_V1");
