import type { Operations } from "../../bridge/types.ts";

export const channels = {} satisfies Operations;
