// Reads one page of the store's journal, and checks that it continues what this workstation has already stored.
import { isRecord, type JsonObject, stringValue } from "../../../shared/untrusted.ts";
import { AppError } from "../../runtime/errors.ts";
import type { CloudSettings } from "../connection/settings.ts";
import { canonicalRevision, parseRevision } from "../contract/revisions.ts";
import { transportProtocol } from "./cloud-request.ts";
import { replyProtocol } from "./reply.ts";

/** How many items a page of the cloud is asked to hold. */
export const syncPullBatchSize = 50;

/** An event as the cloud sent it. Its other members are optional, and its texts may have blanks around them. */
export interface CloudJournalItem extends JsonObject {
  cloudEventId: string;
  idempotencyKey: string;
  eventType: string;
  payload: JsonObject;
}

interface JournalPage {
  items: CloudJournalItem[];
  /** A revision, or the opaque position that a cloud of protocol 1 gives. */
  nextCursor: string | null;
  headRevision: string | null;
  protocol: number;
  /** The revision at which an opaque position turned out to stand. Everything up to it counts as applied. */
  bridgedRevision: string | null;
}

type Position = Pick<CloudSettings, "storeId" | "pullCursor">;

const invalidStream = (message: string) => new AppError("CLOUD_SYNC_STREAM_INVALID", message);

export function readJournalPage(body: JsonObject | null, position: Position): JournalPage {
  const items = cloudPullEventsFromResponse(body);
  const protocol = replyProtocol(body);
  if (protocol < transportProtocol.minimum || protocol > transportProtocol.maximum) {
    throw new AppError("CLOUD_SYNC_PROTOCOL_UNSUPPORTED", `Protocole Cloud non compatible: v${protocol}.`);
  }
  const page = {
    items,
    nextCursor: cloudPullCursorFromResponse(body, items, position.pullCursor),
    headRevision: revisionText(body?.headRevision),
    protocol,
    bridgedRevision: null,
  };
  return protocol === 1 ? page : checkRevisions(page, body?.hasMore, position);
}

/** One incomplete item refuses the whole page: passing over it would lose the event for good. */
export function cloudPullEventsFromResponse(body: JsonObject | null): CloudJournalItem[] {
  if (body?.ok !== true || !Array.isArray(body.items)) {
    throw invalidStream("La réponse Cloud ne contient pas un journal valide.");
  }
  if (body.items.every(isComplete)) return body.items;
  throw invalidStream("Un événement Cloud est incomplet; le curseur est conservé pour permettre la reprise.");
}

const isComplete = (item: unknown): item is CloudJournalItem =>
  isRecord(item) &&
  [item.cloudEventId, item.idempotencyKey, item.eventType].every(stringValue) &&
  isRecord(item.payload);

const revisionText = (value: unknown): string | null => canonicalRevision(stringValue(value));

function cloudPullCursorFromResponse(body: JsonObject | null, items: CloudJournalItem[], cursor: string | null) {
  const last = items.at(-1);
  const revision = revisionText(body?.nextRevision) ?? revisionText(last?.storeRevision);
  if (revision === null) return stringValue(body?.nextCursor) ?? stringValue(last?.cloudEventId) ?? cursor;
  return (parseRevision(cursor) ?? 0n) > BigInt(revision) ? cursor : revision;
}

function checkRevisions(page: JournalPage, hasMore: unknown, { storeId, pullCursor }: Position): JournalPage {
  const head = parseRevision(page.headRevision);
  const stored = pullCursor === null ? 0n : parseRevision(pullCursor);
  // An opaque position stands just before the first item, or at the head when nothing follows it.
  const first = page.items[0];
  const start = stored ?? (first ? (parseRevision(stringValue(first.storeRevision)) ?? 0n) - 1n : (head ?? 0n));
  const continues = (item: CloudJournalItem, index: number) =>
    stringValue(item.storeId) === storeId &&
    parseRevision(stringValue(item.storeRevision)) === start + BigInt(index + 1);
  if (start < 0n || !page.items.every(continues)) {
    throw invalidStream("Le journal Cloud est hors magasin, non ordonné ou non contigu avec le curseur local.");
  }
  const end = start + BigInt(page.items.length);
  const isAtHead = (stored === null && !first) || (page.nextCursor === null && head === 0n);
  const next = isAtHead ? head : parseRevision(page.nextCursor);
  if (head === null || next !== end || end > head || hasMore !== end < head) {
    throw invalidStream("Les métadonnées de révision du journal Cloud sont incohérentes.");
  }
  return { ...page, nextCursor: String(end), bridgedRevision: stored === null ? String(start) : null };
}
