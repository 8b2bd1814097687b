/*
 * Tests how the dispatcher turns failures into refusals, which channels the training and recovery
 * modes block, and in what order held, running and waiting requests proceed. Handlers, running
 * requests and the hold are module state shared by all tests here, so most tests register a fresh
 * channel through `answerOf`. The ordering tests record their progress in `steps` and resolve
 * promises by hand, so they depend on no timing. The last table checks which key of a payload is
 * fingerprinted.
 */
import { readFileSync } from "node:fs";
import { afterEach, describe, expect, test, vi } from "vitest";
import { z } from "zod";
import { storageTroubles } from "../../shared/runtime/storage-trouble.ts";
import { answerRequest, handle, withoutBlockingRestore, withRequestsHeld } from "./dispatcher.ts";
import { AppError, assertFound, UserValidationError } from "./errors.ts";
import { runIdempotentlyInProcess } from "./idempotency.ts";
import { operationFingerprint } from "./operation-fingerprint.ts";
import { clearBackupRecoveryMode, enterBackupRecoveryMode } from "./restore-state.ts";
import { fingerprintSensitiveValue, technicalLogger } from "./technical-log.ts";

// Recovery mode is shared state too: left on, it would refuse the channels of the following tests.
afterEach(clearBackupRecoveryMode);

/**
 * Gives each call its own channel, because `handle` throws when a channel is registered twice.
 */
let count = 0;
/**
 * Unless requests are held, the handler has already started when this returns its promise. The
 * ordering tests rely on that: requests start in the order in which they are written.
 */
async function answerOf(serve: (payload: unknown) => unknown, payload?: unknown) {
  const channel = `test:${count++}`;
  handle(channel, serve);
  return answerRequest(channel, payload, 1);
}
const failing = (error: unknown) => () => {
  throw error;
};

describe("a failure reaches the page as one line", () => {
  test.each([
    [new AppError("FORBIDDEN", "Accès refusé."), "FORBIDDEN: Accès refusé."],
    [
      new UserValidationError([{ field: "pin", reason: "required" }]),
      'USER_VALIDATION_ERROR: {"version":1,"issues":[{"field":"pin","reason":"required"}]}',
    ],
    [new z.ZodError([]), "VALIDATION_ERROR: Données invalides."],
  ])("%s", async (error, refusal) => {
    const logged = vi.spyOn(technicalLogger, "error");
    expect(await answerOf(failing(error))).toEqual({ refusal });
    expect(logged).not.toHaveBeenCalled();
    logged.mockRestore();
  });

  test("a missing record is refused in the operation's words", async () => {
    const answer = await answerOf(() => assertFound(null, "Vente introuvable."));
    expect(answer).toEqual({ refusal: "NOT_FOUND: Vente introuvable." });
  });

  test("an unexpected one is found in the log by its reference, without the payload", async () => {
    const answer = await answerOf(failing(new Error("disk I/O error")), {
      input: { idempotencyKey: "key-2", name: "x" },
    });
    // Without a match `reference` is undefined, and the comparison of `correlationId` below fails.
    const [, reference] = /Référence support : (.+)\.$/.exec("refusal" in answer ? answer.refusal : "") ?? [];
    // The dispatcher does not await its log entry, so the log is flushed before the file is read.
    await technicalLogger.flush();
    const entry = readFileSync(technicalLogger.getCurrentFilePath(), "utf8").trim().split("\n").at(-1) ?? "";
    expect(JSON.parse(entry)).toMatchObject({
      event: "ipc.unexpected_error",
      correlationId: reference,
      error: { message: "disk I/O error" },
      data: { operationFingerprint: fingerprintSensitiveValue("key-2") },
    });
  });

  test.each([
    ["ENOSPC", storageTroubles.full],
    ["SQLITE_IOERR_SHMSIZE", storageTroubles.full],
    ["SQLITE_READONLY_DIRECTORY", storageTroubles.forbidden],
    ["SQLITE_BUSY", storageTroubles.locked],
  ])("%s is named in words that the shop can act on", async (code, sentence) => {
    // The code sits on the cause and not on the thrown error, so the lookup has to follow `cause`
    // to find it.
    const cause = Object.assign(new Error("write failed"), { code });
    expect(await answerOf(failing(new Error("The image was not stored", { cause })))).toEqual({
      refusal: `INTERNAL_ERROR: ${sentence}`,
    });
  });

  test("a reply that cannot travel is a defect, not silence", async () => {
    // JSON cannot represent a BigInt. `JSON.stringify` throws inside the dispatcher's `try`, so
    // the page still gets an answer.
    expect(await answerOf(() => ({ cents: 1n }))).toEqual({ refusal: expect.stringMatching(/^INTERNAL_ERROR: /) });
  });
});

test("a channel without a handler says so", async () => {
  expect(await answerRequest("products:list", {}, 1)).toEqual({
    refusal: "No handler registered for 'products:list'",
  });
});

test("the training profile and recovery mode refuse before the payload is read", async () => {
  const refusalOf = async (channel: string) => {
    const answer = await answerRequest(channel, undefined, 1);
    return "refusal" in answer && answer.refusal;
  };
  // These handlers would fail on the undefined payload and give INTERNAL_ERROR. A refusal that
  // names the mode therefore shows that the handler was not reached.
  for (const channel of ["backup:list", "updates:check"]) {
    handle(channel, (payload) => (payload as { token: string }).token);
  }
  enterBackupRecoveryMode("Base illisible");
  expect(await refusalOf("backup:list")).toBe(
    "APP_RECOVERY_MODE: Mode récupération actif. Seule la restauration depuis backup disque est autorisée.",
  );
  process.argv.push("--orvela-pos-training");
  try {
    // Both modes are active now. Training is checked first, so its refusal wins here, while
    // `backup:list` is not blocked by training and falls through to the recovery check.
    expect(await refusalOf("updates:check")).toBe(
      "TRAINING_EXTERNAL_ACTION_BLOCKED: Cette action externe est désactivée dans le profil de formation.",
    );
    expect(await refusalOf("backup:list")).toMatch(/^APP_RECOVERY_MODE: /);
  } finally {
    process.argv.pop();
  }
});

test("a held service lets running requests end, and serves the waiting ones afterwards", async () => {
  const steps: string[] = [];
  const sale = Promise.withResolvers<void>();
  const running = answerOf(() => sale.promise.then(() => steps.push("sale ends")));
  handle("test:later", () => steps.push("later"));
  // The request that holds the others does not wait for itself.
  const restore = answerOf(() => withRequestsHeld(async () => steps.push("restore")));
  // The restore above has already set the hold, so this request waits although its handler is
  // ready. Ending the sale lets the restore run, and only its release lets this one continue.
  const later = answerRequest("test:later", {}, 1);
  sale.resolve();
  await Promise.all([running, restore, later]);
  expect(steps).toEqual(["sale ends", "restore", "later"]);
});

test("a restore does not wait for a request that waits for its user; that request resumes afterwards", async () => {
  const steps: string[] = [];
  const dialog = Promise.withResolvers<void>();
  const exporting = answerOf(async () => {
    // Takes the export out of the running requests. If it still counted, the test would hang: the
    // dialog closes only inside the restore, which would be waiting for the export.
    await withoutBlockingRestore(() => dialog.promise);
    steps.push("export");
  });
  const restoring = answerOf(() =>
    withRequestsHeld(async () => {
      dialog.resolve();
      // Gives the export a full turn to continue after its dialog. It would record its step before
      // the restore if it did not wait for the hold to end.
      await new Promise(setImmediate);
      steps.push("restore");
    }),
  );
  await Promise.all([exporting, restoring]);
  expect(steps).toEqual(["restore", "export"]);
});

test("a restore waits for work that two requests share, and is not blocked by it", async () => {
  const steps: string[] = [];
  const printer = Promise.withResolvers<void>();
  const print = () =>
    runIdempotentlyInProcess("print", "key", "hash", async () => {
      // Has no effect inside shared work, so both requests still count as running. Otherwise the
      // print would wait for the restore to end, and the restore for the second request, which
      // waits for the print.
      await withoutBlockingRestore(() => printer.promise);
      steps.push("printed");
    });
  const requests = [
    answerOf(print),
    answerOf(print),
    answerOf(() => withRequestsHeld(async () => steps.push("restore"))),
  ];
  printer.resolve();
  await Promise.all(requests);
  // "printed" appears once: the second request joined the first one's run.
  expect(steps).toEqual(["printed", "restore"]);
});

test("work that outlives its request does not block a later restore", async () => {
  const network = Promise.withResolvers<void>();
  let background: Promise<void> | undefined;
  // The handler does not return the promise, so its request is answered while the work goes on.
  await answerOf(() => {
    background = withoutBlockingRestore(() => network.promise);
  });
  network.resolve();
  await background;
  // Called outside a request, so it has none of its own to ignore. If the finished work had put
  // its answered request back, this would wait for ever.
  expect(await withRequestsHeld(async () => "restored")).toBe("restored");
});

// Key names match whatever their case and separators. A key three levels down is found, one four
// levels down is not. A `clientRequestId` that is not text ends the search, so the
// `idempotencyKey` after it is not used.
test.each([
  [{ input: { idempotencyKey: "k" } }, "k"],
  [{ "Idempotency-Key": "k" }, "k"],
  [{ CLIENT_REQUEST_ID: "k" }, "k"],
  [{ lines: [{ a: { clientRequestId: "k" } }] }, "k"],
  [{ a: { b: { c: { d: { clientRequestId: "too deep" } } } } }, null],
  [{ clientRequestId: 7, idempotencyKey: "not examined any more" }, null],
  ["text", null],
])("the request's key in %j", (payload, key) => {
  expect(operationFingerprint(payload)).toBe(fingerprintSensitiveValue(key));
});
