import type { Operations } from "../../bridge/types.ts";
import { getNewsRevision } from "./news.ts";
import { syncNow } from "./run/sync-run.ts";

export const channels = {
  "cloudApi:syncNow": syncNow,
  "cloudApi:getNewsRevision": getNewsRevision,
} satisfies Operations;
