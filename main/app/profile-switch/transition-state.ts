// The old and the new process share the state of a profile switch in a small file, which the transition host watches.
import { randomUUID } from "node:crypto";
import { access, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { dayMs } from "../../../shared/days.ts";
import { now } from "../../runtime/clock.ts";
import { privateDirectory, renameWithTransientRetry } from "../../runtime/files.ts";
import { getRuntimeTransitionsDirectory, type RuntimeMode } from "../../runtime/profile.ts";

/**
 * The type and the check in isTransitionState both come from this list, so a stage added here is
 * also accepted when read.
 */
export const stages = ["PREPARING", "DATABASE", "INTERFACE", "READY", "ERROR"] as const;
export type TransitionStage = (typeof stages)[number];

export interface RuntimeTransition {
  id: string;
  targetMode: RuntimeMode;
}
export interface RuntimeTransitionState extends RuntimeTransition {
  /**
   * The reader accepts no other number, so a state with a different version reads as null.
   */
  version: 1;
  stage: TransitionStage;
  startedAt: string;
  /**
   * Renewed at each stage change, while startedAt keeps the time of the beginning. The stale
   * cleanup measures age from this one.
   */
  updatedAt: string;
}

const hostArgument = "--orvela-pos-transition-host";
const idArgument = "--orvela-pos-transition-id=";
const modeArgument = "--orvela-pos-transition-mode=";

/**
 * An id becomes the name of a folder that is later deleted recursively. The pattern admits the
 * version 4 UUIDs that randomUUID makes, and no dots or separators that could lead to another
 * folder.
 */
const isTransitionId = (id: unknown): id is string =>
  typeof id === "string" && /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i.test(id);
const isRuntimeMode = (mode: unknown): mode is RuntimeMode => mode === "production" || mode === "training";

/**
 * The first match wins. The result is undefined without a match, which is what lets
 * getRuntimeTransitionId fall back to the environment.
 */
const argumentValue = (args: readonly string[], prefix: string) =>
  args.find((arg) => arg.startsWith(prefix))?.slice(prefix.length);

export function getRuntimeTransitionId(
  args: readonly string[] = process.argv,
  environment: Readonly<Record<string, string | undefined>> = process.env,
): string | null {
  const id = argumentValue(args, idArgument) ?? environment.ORVELA_POS_DEV_TRANSITION_ID;
  return isTransitionId(id) ? id : null;
}

/** Returns a request only in the transition host process. */
export function getRuntimeTransitionHostRequest(args: readonly string[] = process.argv): RuntimeTransition | null {
  const id = argumentValue(args, idArgument);
  const targetMode = argumentValue(args, modeArgument);
  // The host flag is required because an id alone can also stand on a command line made by
  // withRuntimeTransitionId.
  return args.includes(hostArgument) && isTransitionId(id) && isRuntimeMode(targetMode) ? { id, targetMode } : null;
}

export const transitionHostArgs = ({ id, targetMode }: RuntimeTransition): string[] => [
  hostArgument,
  `${idArgument}${id}`,
  `${modeArgument}${targetMode}`,
];

export function withRuntimeTransitionId(args: readonly string[], id: string): string[] {
  assertTransitionId(id);
  // An earlier id has to go, since argumentValue takes the first match and would overlook the one
  // appended here.
  return [...args.filter((arg) => !arg.startsWith(idArgument)), `${idArgument}${id}`];
}

function assertTransitionId(id: string): void {
  if (!isTransitionId(id)) throw new Error("Identifiant de transition runtime invalide.");
}

/**
 * The state file, the marker and the deletion all get their path here, so none of them can skip
 * the id check.
 */
function transitionFolder(id: string): string {
  assertTransitionId(id);
  return path.join(getRuntimeTransitionsDirectory(), id);
}
const stateFile = (id: string) => path.join(transitionFolder(id), "state.json");
const hostReadyFile = (id: string) => path.join(transitionFolder(id), "host-ready");

/**
 * The state is on disk before the id is returned, so a process that is given the id can read it at
 * once.
 */
export async function beginRuntimeTransition(targetMode: RuntimeMode): Promise<RuntimeTransition> {
  const id = randomUUID();
  const time = now().toISOString();
  await writeState({ version: 1, id, targetMode, stage: "PREPARING", startedAt: time, updatedAt: time });
  return { id, targetMode };
}

/**
 * A missing file, broken JSON, an invalid id and a state of the wrong shape all give null; callers
 * can't tell them apart.
 */
export async function readRuntimeTransitionState(id: string): Promise<RuntimeTransitionState | null> {
  try {
    const state = JSON.parse(await readFile(stateFile(id), "utf8"));
    return isTransitionState(state) ? state : null;
  } catch {
    return null;
  }
}

function isTransitionState(value: unknown): value is RuntimeTransitionState {
  const state = value as RuntimeTransitionState | null;
  return (
    state?.version === 1 &&
    isTransitionId(state.id) &&
    isRuntimeMode(state.targetMode) &&
    stages.includes(state.stage) &&
    typeof state.startedAt === "string" &&
    typeof state.updatedAt === "string"
  );
}

/**
 * Without a valid state nothing is written, so a late update doesn't bring back a transition that
 * was already removed.
 */
export async function updateRuntimeTransitionStage(id: string, stage: TransitionStage): Promise<void> {
  const state = await readRuntimeTransitionState(id);
  if (state) await writeState({ ...state, stage, updatedAt: now().toISOString() });
}

/**
 * Names each field, so extra properties that came along from a parsed file are not written back,
 * and the order of the keys stays fixed.
 */
async function writeState({ version, id, targetMode, stage, startedAt, updatedAt }: RuntimeTransitionState) {
  await atomicWriteJson(stateFile(id), { version, id, targetMode, stage, startedAt, updatedAt });
}

/**
 * Writes beside the target and then renames, so a process that reads meanwhile finds the old or
 * the new state but not half of one.
 */
async function atomicWriteJson(file: string, value: unknown): Promise<void> {
  await mkdir(path.dirname(file), privateDirectory);
  // Process id and UUID keep two writers from sharing a temporary file.
  const temporary = `${file}.${process.pid}.${randomUUID()}.tmp`;
  await writeFile(temporary, `${JSON.stringify(value)}\n`, { mode: 0o600 });
  try {
    await renameWithTransientRetry(temporary, file, { isDurable: false });
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

/**
 * The marker is a file of its own, so the host can report without rewriting the state. The wait
 * looks only at its existence, not at the time inside.
 */
export async function markRuntimeTransitionHostReady(id: string): Promise<void> {
  await mkdir(transitionFolder(id), privateDirectory);
  await writeFile(hostReadyFile(id), `${now().toISOString()}\n`, { mode: 0o600 });
}

export async function waitForRuntimeTransitionHost(id: string, timeoutMs = 8000): Promise<void> {
  // Elapsed time comes from performance.now, which a change of the system clock doesn't affect.
  const startedMs = performance.now();
  // The marker is checked before the limit, so one that appears during the last pause still
  // counts. With a limit of 10 ms, the error comes after about one pause of 80 ms.
  while (!(await exists(hostReadyFile(id)))) {
    if (performance.now() - startedMs >= timeoutMs) {
      throw new Error("La fenêtre de transition ne s’est pas ouverte dans le délai prévu.");
    }
    await wait(80);
  }
}

const exists = (file: string) =>
  access(file).then(
    () => true,
    () => false,
  );

/**
 * A folder that can't be deleted is passed over silently, and cleanupStaleRuntimeTransitions can
 * try again later. An invalid id still rejects, because it throws before the catch is attached.
 */
export async function cleanupRuntimeTransition(id: string): Promise<void> {
  await rm(transitionFolder(id), { recursive: true, force: true }).catch(() => {});
}

/** Removes what interrupted changes of profile left behind. */
export async function cleanupStaleRuntimeTransitions(): Promise<void> {
  const entries = await readdir(getRuntimeTransitionsDirectory(), { withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    if (!entry.isDirectory() || !isTransitionId(entry.name)) continue;
    const state = await readRuntimeTransitionState(entry.name);
    const ageMs = now().getTime() - Date.parse(state?.updatedAt ?? "");
    // Negated on purpose: an unreadable state gives the age NaN, for which every comparison is
    // false, so its folder is removed. An age of exactly dayMs is kept, and so is a time in the
    // future.
    if (!(ageMs <= dayMs)) await cleanupRuntimeTransition(entry.name);
  }
}
