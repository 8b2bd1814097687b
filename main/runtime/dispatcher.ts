// Handles every request of the page: checks whether it may run now, calls its handler and formats the reply or error.
import { AsyncLocalStorage } from "node:async_hooks";
import { newCorrelationId } from "./correlation.ts";
import { errorReplyText } from "./error-reply.ts";
import { AppError, isExpectedApplicationError } from "./errors.ts";
import { operationFingerprint } from "./operation-fingerprint.ts";
import { isTrainingMode } from "./profile.ts";
import { assertBackupIpcAllowed } from "./restore-state.ts";
import { technicalLogger } from "./technical-log.ts";

export interface PageRequest {
  /** The number of the page that sent the request. */
  page: number;
}
export type Handler = (payload: unknown, request: PageRequest) => unknown;
/** Replies travel as JSON text; a refusal is one line. */
export type Answer = { reply: string } | { refusal: string };

const trainingBlockedChannels = new Set([
  "auth:activateInitialDevice",
  "backup:create",
  "backup:restore",
  "backup:recoveryRestore",
  "cloudApi:updateSettings",
  "cloudApi:testConnection",
  "cloudApi:rotateDeviceToken",
  "cloudApi:resolveConflict",
  "cloudApi:retryOutbox",
  "cloudApi:retryInbox",
  "cloudApi:syncNow",
  "updates:check",
  "updates:download",
  "updates:install",
]);
const restartAllowedChannels = new Set(["auth:logout", "backup:status", "backup:list", "logging:reportRendererError"]);
const recoveryAllowedChannels = new Set([
  "backup:status",
  "backup:recoveryList",
  "backup:recoveryRestore",
  "logging:reportRendererError",
]);

const handlers = new Map<string, Handler>();

export function handle(channel: string, handler: Handler): void {
  if (handlers.has(channel)) throw new Error(`Channel '${channel}' has a handler already`);
  handlers.set(channel, handler);
}

export async function answerRequest(channel: string, payload: unknown, page: number): Promise<Answer> {
  const handler = handlers.get(channel);
  // Screens match this text to distinguish a missing feature from a failure.
  if (!handler) return { refusal: `No handler registered for '${channel}'` };
  const startedMs = performance.now();
  const correlationId = newCorrelationId();
  try {
    assertAllowed(channel);
    while (held) {
      await held;
      assertAllowed(channel);
    }
    const result = await track(async () => handler(payload, { page }));
    return { reply: JSON.stringify(result) ?? "null" };
  } catch (error) {
    if (!isExpectedApplicationError(error)) {
      void technicalLogger.error({
        category: "ipc",
        event: "ipc.unexpected_error",
        message: "An unexpected IPC handler error occurred.",
        correlationId,
        error,
        data: {
          channel,
          durationMs: Math.round(performance.now() - startedMs),
          operationFingerprint: operationFingerprint(payload),
        },
      });
    }
    return { refusal: errorReplyText(error, correlationId) };
  }
}

function assertAllowed(channel: string): void {
  if (isTrainingMode() && trainingBlockedChannels.has(channel)) {
    throw new AppError(
      "TRAINING_EXTERNAL_ACTION_BLOCKED",
      "Cette action externe est désactivée dans le profil de formation.",
    );
  }
  assertBackupIpcAllowed({
    allowDuringRestart: restartAllowedChannels.has(channel),
    allowDuringRecovery: recoveryAllowedChannels.has(channel),
  });
}

interface TrackedRequest {
  isAnswered: boolean;
}

const running = new Set<TrackedRequest>();
const ownRequest = new AsyncLocalStorage<TrackedRequest>();
let held: Promise<void> | null = null;
let oneLeft = Promise.withResolvers<void>();

async function track<T>(serve: () => Promise<T>): Promise<T> {
  const request = { isAnswered: false };
  running.add(request);
  try {
    return await ownRequest.run(request, serve);
  } finally {
    request.isAnswered = true;
    leave(request);
  }
}

function leave(request: TrackedRequest): void {
  running.delete(request);
  oneLeft.resolve();
  oneLeft = Promise.withResolvers();
}

/** Runs the task exclusively. Running requests finish first; new ones wait and are then checked again. */
export async function withRequestsHeld<T>(task: () => Promise<T>): Promise<T> {
  if (held) throw new Error("Requests are held already");
  const { promise, resolve: release } = Promise.withResolvers<void>();
  held = promise;
  try {
    const own = ownRequest.getStore();
    while ([...running].some((request) => request !== own)) await oneLeft.promise;
    return await task();
  } finally {
    held = null;
    release();
  }
}

/** For work that waits on a person or the network and uses no data file: a restore does not wait for it. */
export async function withoutBlockingRestore<T>(work: () => Promise<T>): Promise<T> {
  const request = ownRequest.getStore();
  if (!request) return work();
  leave(request);
  try {
    return await work();
  } finally {
    while (held) await held;
    // Work that a request has started can outlive it, and nothing would ever take the request out again.
    if (!request.isAnswered) running.add(request);
  }
}

/**
 * For work that other requests may be waiting for. A restore waits for those requests, so the work must never wait for
 * the restore: `withoutBlockingRestore` has no effect inside it.
 */
export const asSharedWork = <T>(work: () => T): T => ownRequest.exit(work);
