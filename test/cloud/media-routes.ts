// The routes for images: their way into the storage and out of it, and the manifest of the newest ones.
import { ok, pageOf, type Route, refusal } from "./route.ts";
import { checksumOf, type TestStorage } from "./storage.ts";
import type { CloudStore } from "./store.ts";

/**
 * An upload goes through three steps: the intent creates an object without bytes, the bytes go to
 * the storage at the given URL, and `complete` confirms that they are there.
 */
export const mediaRoutes = (store: CloudStore, { objects, urlOf }: TestStorage): Route[] => [
  {
    name: "POST /assets/upload-intents",
    answer({ body: { sha256, contentType, sizeBytes } }) {
      // The id comes from the hash of the content, so the same image gets the same id from any
      // till.
      const asset = { assetId: `asset_${sha256.slice(0, 32)}`, sha256, contentType, sizeBytes };
      // An object with an intent but no bytes doesn't count as uploaded, so a till whose upload
      // broke off gets a URL again.
      if (objects.get(asset.assetId)?.bytes) return ok({ asset, alreadyUploaded: true });
      objects.set(asset.assetId, { asset });
      return ok({ asset, uploadUrl: urlOf(asset.assetId), checksumSha256Base64: checksumOf(asset) });
    },
  },
  {
    name: "POST /assets/:assetId/complete",
    answer({ params }) {
      const object = objects.get(params.assetId);
      return object?.bytes ? ok({ asset: object.asset }) : refusal(409, "This asset is not uploaded.");
    },
  },
  {
    name: "GET /assets/:assetId/download",
    answer({ params }) {
      const object = objects.get(params.assetId);
      return object ? ok({ asset: object.asset, downloadUrl: urlOf(params.assetId) }) : refusal(404);
    },
  },
  {
    name: "GET /sync/media-projections",
    answer({ query: { cursor = "0", limit } }) {
      // Keeps an image event only while no newer one replaces it in the journal, as judged by
      // `newestOf`.
      const newest = store.journal.filter(
        (event) => /_ASSET_V1$/.test(event.eventType) && store.newestOf(event) === event,
      );
      const items = pageOf(newest.slice(Number(cursor)), limit);
      // The cursor counts items: with 5 in all, cursor "3" and a page of 2, `next` is 5 and
      // nothing more follows.
      const next = Number(cursor) + items.length;
      return ok({ items, hasMore: next < newest.length, nextCursor: next < newest.length ? String(next) : null });
    },
  },
];
