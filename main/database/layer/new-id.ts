import { randomUUID } from "node:crypto";
import { now } from "../../runtime/clock.ts";

const countersPerMs = 0x1000;
let lastMs = 0;
let counter = 0;

/** A UUID of version 7. Later ids are greater, also within a millisecond and when the clock is set back. */
export function newId(): string {
  const ms = now().getTime();
  if (ms > lastMs) {
    lastMs = ms;
    counter = 0;
  } else if (++counter === countersPerMs) {
    lastMs++;
    counter = 0;
  }
  const time = lastMs.toString(16).padStart(12, "0");
  const count = counter.toString(16).padStart(3, "0");
  return `${time.slice(0, 8)}-${time.slice(8)}-7${count}-${randomUUID().slice(19)}`;
}

// Ids grow with time, so they order the rows that were written in the same millisecond.
export const oldestFirst = { createdAt: "asc", id: "asc" } as const;
export const newestFirst = { createdAt: "desc", id: "desc" } as const;
