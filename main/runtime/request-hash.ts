import { createHash } from "node:crypto";
import { canonicalJson } from "../../shared/canonical-json.ts";

/** Tells whether two sends are the same request, whatever the order of their members. */
export const idempotencyRequestHash = (request: unknown): string =>
  createHash("sha256").update(canonicalJson(request)).digest("hex");
