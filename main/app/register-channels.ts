import { type Request, type Unpacking, unpack } from "../../bridge/request.ts";
import { table } from "../../bridge/table.ts";
import type { Channel, Operation } from "../../bridge/types.ts";
import { operations } from "../operations.ts";
import { handle } from "../runtime/dispatcher.ts";

/** Binds every channel of the table to its operation. Once per process, when the database is ready. */
export function registerIpcHandlers(): void {
  for (const group of Object.values(table)) {
    for (const { channel, takes } of Object.values<Request<Channel, Unpacking>>(group)) {
      const operation: Operation = operations[channel];
      handle(channel, (payload, { page }) => operation(...unpack(takes, payload, page)));
    }
  }
}
