// The console's lists of the outbox, the inbox and the log.
import { z } from "zod";
import { syncInboxStatuses, syncLogLevels, syncOutboxStatuses } from "../../../shared/cloud/queue-statuses.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import { choiceFilter, paging, searchTextSchema } from "../../runtime/schemas.ts";
import { requireCloudAccess } from "../../sync/connection/permissions.ts";
import { dayRangeFields, isInOrder, periodOf } from "./day-range.ts";
import type * as queuePages from "./queue-pages.ts";

/**
 * The queries run in a worker, while permissions and filters are checked here before a call is
 * sent to it.
 */
const pages = readInWorker<typeof queuePages>(new URL("./queue-pages.ts", import.meta.url));

const pageSchema = z.strictObject(paging(25, 100));
const outboxListSchema = pageSchema.extend({ status: choiceFilter(syncOutboxStatuses) });
const inboxListSchema = pageSchema.extend({ status: choiceFilter(syncInboxStatuses) });
/**
 * An empty search means no filter on the text. The order of the two days can only be checked on
 * the whole object, so the refinement comes after the fields are added.
 */
const logListSchema = pageSchema
  .extend({
    level: choiceFilter(syncLogLevels),
    search: searchTextSchema.default(""),
    ...dayRangeFields,
  })
  .refine(isInOrder);

/**
 * Access is checked before the filters are parsed, so a caller without the right learns nothing
 * about their validity.
 */
export async function listSyncOutbox(token: string, filters: z.input<typeof outboxListSchema>) {
  requireCloudAccess(token);
  const { status, ...page } = outboxListSchema.parse(filters);
  return pages.readOutboxPage(status, page);
}

export async function listSyncInbox(token: string, filters: z.input<typeof inboxListSchema>) {
  requireCloudAccess(token);
  const { status, ...page } = inboxListSchema.parse(filters);
  return pages.readInboxPage(status, page);
}

export async function listSyncLogs(token: string, filters: z.input<typeof logListSchema>) {
  const { storeId } = requireCloudAccess(token);
  // Once the named fields are taken out, `days` holds just the two optional dates. They become
  // instants here, and the worker receives the finished period.
  const { level, search, page, pageSize, ...days } = logListSchema.parse(filters);
  return pages.readLogPage(storeId, { level, search, period: periodOf(days) }, { page, pageSize });
}
