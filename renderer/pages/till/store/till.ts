// The till's one store. It lives outside React, so a key, a finished look-up or a save always reads the current state.
// Actions are plain functions that take the till; they stand in the folder of their subject.

import type { Translate } from "../../../../shared/translations/index.ts";
import type { ToastTone } from "../../../shell/contexts/toast.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import type { Question } from "../../../shell/kit/index.ts";
import type { service } from "../../../shell/service.ts";
import { createCompletedSalePeripheralDispatcher, type PeripheralDispatcher } from "../checkout/peripherals.ts";
import { applyChange } from "./consistency.ts";
import { createSerialQueue, type SerialQueue } from "./serial-queue.ts";
import { initialState, type Surroundings, type TillState } from "./state.ts";

/** What the till needs from outside. A till serves one session: another token gets another till. */
interface Connections {
  service: typeof service;
  token: string;
  t: Translate;
  notify: (text: string, tone: ToastTone) => void;
  confirm: (question: Question) => Promise<boolean>;
  navigate: (path: string) => void;
  /** Reads again what the user may do. */
  refreshUser: () => Promise<unknown>;
  /** Gives the scan field the focus a moment later, unless a dialog or another field needs it. */
  refocusScanner: () => void;
}

export interface Till extends Connections {
  get(): TillState;
  set(change: Partial<TillState>): void;
  subscribe(listener: () => void): () => void;
  /** Scanned codes reach the ticket in the order in which they were read. */
  enqueueScan: SerialQueue;
  /** Each write of the ticket's record expects the revision that the write before it produced. */
  enqueueRecoveryWrite: SerialQueue;
  peripherals: PeripheralDispatcher;
}

export function createTill(connections: Connections, surroundings: Surroundings): Till {
  const { service, token } = connections;
  let state = initialState(surroundings);
  const listeners = new Set<() => void>();
  return {
    ...connections,
    get: () => state,
    set(change) {
      state = applyChange(state, change);
      for (const listener of listeners) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    enqueueScan: createSerialQueue(),
    enqueueRecoveryWrite: createSerialQueue(),
    peripherals: createCompletedSalePeripheralDispatcher((sale) =>
      service.peripherals.completeSale({ token, ...sale }),
    ),
  };
}

/**
 * Runs now and again whenever one of the inputs has changed. The signal of a run aborts when the next run starts or
 * the watcher stops: the run then drops its timers and late replies.
 */
export function watch(
  till: Till,
  inputsOf: (state: TillState) => readonly unknown[],
  run: (state: TillState, signal: AbortSignal) => void,
): () => void {
  let last: { inputs: readonly unknown[]; controller: AbortController } | undefined;
  function follow() {
    const inputs = inputsOf(till.get());
    if (last?.inputs.every((input, index) => Object.is(input, inputs[index]))) return;
    last?.controller.abort();
    last = { inputs, controller: new AbortController() };
    run(till.get(), last.controller.signal);
  }
  const unsubscribe = till.subscribe(follow);
  follow();
  return () => {
    unsubscribe();
    last?.controller.abort();
  };
}

export async function until(till: Till, isReached: (state: TillState) => boolean): Promise<void> {
  if (isReached(till.get())) return;
  const { promise, resolve } = Promise.withResolvers<void>();
  const stop = till.subscribe(() => isReached(till.get()) && resolve());
  await promise;
  stop();
}

/** Pay waits for the answer, which may change the ticket. */
export async function lookUp(till: Till, task: () => Promise<unknown>): Promise<void> {
  const count = (change: number) => till.set({ lookUps: till.get().lookUps + change });
  count(1);
  try {
    await task();
  } finally {
    count(-1);
  }
}

export function runAfter(delayMs: number, signal: AbortSignal, task: () => unknown): void {
  const timer = setTimeout(task, delayMs);
  signal.addEventListener("abort", () => clearTimeout(timer));
}

export function showFailure(till: Till, failure: unknown): void {
  till.set({ error: errorMessage(failure) });
}

/** For the actions of a dialog: the failure also stands inside it. */
export function showDialogFailure(till: Till, failure: unknown): void {
  const error = errorMessage(failure);
  till.set({ error, dialogError: error });
}

export const closeDialog = (till: Till): void => till.set({ dialog: null });
