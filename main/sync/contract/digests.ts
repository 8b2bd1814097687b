// The cloud and the other workstations compute these digests too, so one can never stand in for another.
import { createHash } from "node:crypto";
import { canonicalJson } from "../../../shared/canonical-json.ts";

export const sha256 = (content: string | Uint8Array): string => createHash("sha256").update(content).digest("hex");

/** Identifies a payload, whatever the order of its members. */
export const stablePayloadHash = (value: unknown): string => sha256(canonicalJson(value));

/** Depends on the order in which the members were assembled. */
export const plainDigest = (value: object): string => sha256(JSON.stringify(value));
