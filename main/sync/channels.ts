/*
 * Maps three channel names to their handlers; `satisfies` checks them against Operations while
 * keeping each handler's own type.
 */
import type { Operations } from "../../bridge/types.ts";
import { askForNews, getNewsRevision } from "./news.ts";
import { syncNow } from "./run/sync-run.ts";

export const channels = {
  "cloudApi:syncNow": syncNow,
  "cloudApi:getNewsRevision": getNewsRevision,
  "cloudApi:askForNews": askForNews,
} satisfies Operations;
