// A request that carries a key of the client's takes effect once, however often it is sent.
import { asSharedWork } from "./dispatcher.ts";
import { AppError } from "./errors.ts";

export function throwIdempotencyPayloadMismatch(): never {
  throw new AppError(
    "IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD",
    "Cette clé d’idempotence a déjà été utilisée avec une requête différente.",
  );
}

/** A write that has no stored hash passes: there is nothing to compare. */
export function assertIdempotencyRequestMatches(storedHash: string | null, requestHash: string): void {
  if (storedHash && storedHash !== requestHash) throwIdempotencyPayloadMismatch();
}

const inFlightRequests = new Map<string, { requestHash: string; result: Promise<unknown> }>();

/** A second send of a key whose operation is still running gets that operation's result or failure. */
export async function runIdempotentlyInProcess<T>(
  scope: string,
  key: string,
  requestHash: string,
  operation: () => T | Promise<T>,
): Promise<T> {
  const name = `${scope}:${key}`;
  const running = inFlightRequests.get(name);
  if (running) {
    assertIdempotencyRequestMatches(running.requestHash, requestHash);
    return running.result as Promise<T>;
  }
  // The operation starts after the entry exists, so that even its own first steps find it.
  const result = Promise.resolve().then(() => asSharedWork(operation));
  inFlightRequests.set(name, { requestHash, result });
  try {
    return await result;
  } finally {
    inFlightRequests.delete(name);
  }
}
