/*
 * Exercises the transition state functions on real files in the runtime transitions directory,
 * with the clock pinned so that timestamps and ages are exact. The first test takes one transition
 * from begin through read to update, the second works on argument lists alone, the third lets the
 * cleanup choose among folders, and the last lets the wait for the host run out.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { afterEach, expect, test } from "vitest";
import { setClock } from "../../runtime/clock.ts";
import { getRuntimeTransitionsDirectory } from "../../runtime/profile.ts";
import {
  beginRuntimeTransition,
  cleanupStaleRuntimeTransitions,
  getRuntimeTransitionHostRequest,
  getRuntimeTransitionId,
  readRuntimeTransitionState,
  transitionHostArgs,
  updateRuntimeTransitionStage,
  waitForRuntimeTransitionHost,
  withRuntimeTransitionId,
} from "./transition-state.ts";

const id = "6f1e1c1a-0000-4000-8000-00000000000a";
const stateFile = (of: string) => path.join(getRuntimeTransitionsDirectory(), of, "state.json");
afterEach(() => setClock(null));

test("reads only a state that it could have written", async () => {
  setClock(() => new Date("2024-01-15T10:00:00.000Z"));
  const transition = await beginRuntimeTransition("training");
  const text = readFileSync(stateFile(transition.id), "utf8");
  expect(text).toBe(
    `{"version":1,"id":"${transition.id}","targetMode":"training","stage":"PREPARING",` +
      '"startedAt":"2024-01-15T10:00:00.000Z","updatedAt":"2024-01-15T10:00:00.000Z"}\n',
  );
  const good = JSON.parse(text);
  // Each entry spoils one field of an otherwise valid state, so a check that was dropped can't
  // hide behind another.
  const wrong = [{ version: 2 }, { id: "x" }, { targetMode: "other" }, { stage: "DONE" }, { updatedAt: 1 }];
  for (const broken of ["", "null", "[]", ...wrong.map((change) => JSON.stringify({ ...good, ...change }))]) {
    writeFileSync(stateFile(transition.id), broken);
    expect(await readRuntimeTransitionState(transition.id), broken).toBeNull();
  }
  // The file still holds the last broken text, so the update reads null and writes nothing instead
  // of building a new state.
  await updateRuntimeTransitionStage(transition.id, "READY");
  expect(await readRuntimeTransitionState(transition.id)).toBeNull();
  // The id check throws before a path is built, and the reader turns that into null as well.
  await expect(readRuntimeTransitionState("../other")).resolves.toBeNull();
});

test("finds its place on the command line", () => {
  const args = transitionHostArgs({ id, targetMode: "training" });
  expect(getRuntimeTransitionHostRequest(args)).toEqual({ id, targetMode: "training" });
  for (const missing of args) expect(getRuntimeTransitionHostRequest(args.filter((arg) => arg !== missing))).toBeNull();
  expect(getRuntimeTransitionId([], { ORVELA_POS_DEV_TRANSITION_ID: id })).toBe(id);
  // A malformed argument still wins over the environment: "x" is not undefined, so there is no
  // fallback, and it then fails the id check.
  expect(getRuntimeTransitionId(["--orvela-pos-transition-id=x"], { ORVELA_POS_DEV_TRANSITION_ID: id })).toBeNull();
  expect(withRuntimeTransitionId(["--orvela-pos-transition-id=x", "a"], id)).toEqual([
    "a",
    `--orvela-pos-transition-id=${id}`,
  ]);
  expect(() => withRuntimeTransitionId([], "../x")).toThrow("Identifiant de transition runtime invalide.");
});

test("removes what is older than a day or unreadable, and nothing else", async () => {
  setClock(() => new Date("2024-01-14T10:00:00.000Z"));
  const old = await beginRuntimeTransition("training");
  setClock(() => new Date("2024-01-15T09:00:00.000Z"));
  const recent = await beginRuntimeTransition("training");
  // A folder with a valid id but no state counts as unreadable; "notes" is no id and must survive.
  mkdirSync(path.dirname(stateFile(id)));
  mkdirSync(path.dirname(stateFile("notes")));
  // One millisecond more than 24 hours after the old transition, and about an hour after the
  // recent one.
  setClock(() => new Date("2024-01-15T10:00:00.001Z"));
  await cleanupStaleRuntimeTransitions();
  const left = readdirSync(getRuntimeTransitionsDirectory());
  expect(left).toEqual(expect.arrayContaining([recent.id, "notes"]));
  // One id per assertion, because a negated arrayContaining with both ids would already pass if
  // just one of them were gone.
  expect(left).not.toEqual(expect.arrayContaining([old.id]));
  expect(left).not.toEqual(expect.arrayContaining([id]));
});

test("gives up on a window that does not open", async () => {
  await expect(waitForRuntimeTransitionHost(id, 10)).rejects.toThrow(
    "La fenêtre de transition ne s’est pas ouverte dans le délai prévu.",
  );
});
