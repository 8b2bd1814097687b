// A snapshot is the whole store as events of the journal. Its manifest names them in order and has their checksum.
import { createHash } from "node:crypto";

export const maxCloudBootstrapItems = 20_000;

interface SnapshotEvent {
  idempotencyKey: string;
  eventType: string;
  schemaVersion: number;
  payload: unknown;
}

/** Both sides compute it event by event. Members keep the order in which they were read: this is not canonical JSON. */
export class ManifestChecksum {
  readonly #hash = createHash("sha256");

  add({ idempotencyKey, eventType, schemaVersion, payload }: SnapshotEvent): void {
    this.#hash.update(`${JSON.stringify([idempotencyKey, eventType, schemaVersion, payload])}\n`);
  }

  digest(): string {
    return this.#hash.digest("hex");
  }
}
