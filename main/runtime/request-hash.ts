import { createHash } from "node:crypto";
import { canonicalJson } from "../../shared/canonical-json.ts";

/** Hashes a request so that a retry gives the same hash, whatever the order of its properties. */
export const idempotencyRequestHash = (request: unknown): string =>
  createHash("sha256").update(canonicalJson(request)).digest("hex");
