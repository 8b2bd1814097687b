export { checkpointDatabase, classifyDatabase, verifyFinalDatabase } from "./checks.ts";
export { assertIdempotencyHardening, inspectIdempotencyHardening } from "./idempotency.ts";
export { applyMigrations, markAsApplied } from "./journal.ts";
