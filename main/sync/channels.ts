import type { Operations } from "../../bridge/types.ts";
import { syncNow } from "./run/sync-run.ts";

export const channels = { "cloudApi:syncNow": syncNow } satisfies Operations;
