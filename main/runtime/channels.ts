/*
 * Maps the channel `runtime:getMode` to its function, checked against the operations declared for
 * the bridge.
 */
import type { Operations } from "../../bridge/types.ts";
import { getRuntimeMode } from "./profile.ts";

export const channels = { "runtime:getMode": getRuntimeMode } satisfies Operations;
