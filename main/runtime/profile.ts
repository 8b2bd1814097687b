// Determines whether this process runs the production or the training profile, and where each keeps its files.
import { existsSync, mkdirSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { now } from "./clock.ts";
import { isInside, privateDirectory } from "./files.ts";
import { getUserDataFolder } from "./user-data-folder.ts";

export type RuntimeMode = "production" | "training";
export interface RuntimeModeInfo {
  mode: RuntimeMode;
  isTraining: boolean;
  profileLabel: string;
}
/**
 * Lets callers pass a plain object in place of process.env.
 */
type Environment = Readonly<Record<string, string | undefined>>;

const trainingArgument = "--orvela-pos-training";
const resetTrainingArgument = "--orvela-pos-reset-training-profile";

/** The address that serves the interface with hot updates, set by `npm run dev` only. */
export function getDevelopmentServerAddress(environment: Environment = process.env): string | null {
  return environment.ORVELA_POS_DEV_SERVER || null;
}

/** Everything but `npm run dev` counts as an installed application. */
export function isPackagedRun(environment: Environment = process.env): boolean {
  return getDevelopmentServerAddress(environment) === null;
}

/**
 * In a development run a valid mode variable decides, even against the argument. In an installed
 * application the variable is ignored, so a leftover setting can't move a shop into training.
 */
export function resolveRuntimeMode(
  args: readonly string[] = process.argv,
  environment: Environment = process.env,
): RuntimeMode {
  const chosen = environment.ORVELA_POS_DEV_RUNTIME_MODE;
  if (!isPackagedRun(environment) && (chosen === "production" || chosen === "training")) return chosen;
  return args.includes(trainingArgument) ? "training" : "production";
}

/**
 * Without arguments it falls back to those of the process, because an undefined parameter takes
 * its default.
 */
export const isTrainingMode = (args?: readonly string[]): boolean => resolveRuntimeMode(args) === "training";

export function getRuntimeMode(): RuntimeModeInfo {
  const mode = resolveRuntimeMode();
  const isTraining = mode === "training";
  return { mode, isTraining, profileLabel: isTraining ? "Boutique école" : "Production" };
}

export function getBaseRuntimeRoot(): string {
  // The explicit directory comes first, then the user's folder or, in development, the working
  // directory. The result is absolute, so paths built from it don't depend on a later change of
  // directory.
  return path.resolve(process.env.ORVELA_POS_DATA_DIR || (isPackagedRun() ? getUserDataFolder() : process.cwd()));
}

const getTrainingRuntimeRoot = (): string => path.join(getBaseRuntimeRoot(), "training-profile");
/**
 * Computed anew at each call, as are the paths below that build on it. In training mode "data"
 * thus becomes "training-profile/data" under the same base.
 */
export const getRuntimeRoot = (): string => (isTrainingMode() ? getTrainingRuntimeRoot() : getBaseRuntimeRoot());

export const getDataDirectory = (): string => path.join(getRuntimeRoot(), "data");
export const getProductImageDirectory = (): string => path.join(getDataDirectory(), "product-images");
export const getBackupDirectory = (): string => path.join(getRuntimeRoot(), "backups");
export const getLogDirectory = (): string => path.join(getRuntimeRoot(), "logs");
export const getRecoveryDirectory = (): string => path.join(getRuntimeRoot(), "recovery");
export const getDatabasePath = (): string => path.join(getDataDirectory(), "orvela-pos.db");

// These paths are outside the training profile, so that resetting it keeps them.
export const getTrainingProgressPath = (): string => path.join(getBaseRuntimeRoot(), "training-progress.json");
export const getTrainingResetMarkerPath = (): string =>
  path.join(getBaseRuntimeRoot(), ".training-profile-reset-requested");
export const getRuntimeTransitionsDirectory = (): string => path.join(getBaseRuntimeRoot(), ".runtime-transitions");

/** Whether a file would lie among the data of the shop or of its training profile, links included. */
export function isAmongShopData(file: string): boolean {
  // Only the folder is resolved, since the file itself may not exist yet and realpathSync throws
  // for a missing path.
  const folder = path.dirname(file);
  if (!existsSync(folder)) return false;
  // Links are resolved on both sides; otherwise a linked folder leading into the shop's data would
  // look like an outside one. The base root is used in either mode, so both profiles are covered.
  return isInside(path.join(realpathSync(folder), path.basename(file)), realpathSync(getBaseRuntimeRoot()));
}

export function ensureRuntimeDirectories(): void {
  // These follow the current mode, so a training start creates its own set. The recovery folder is
  // not among them.
  for (const folder of [getDataDirectory(), getProductImageDirectory(), getBackupDirectory(), getLogDirectory()]) {
    mkdirSync(folder, privateDirectory);
  }
}

export function requestTrainingProfileReset(): void {
  mkdirSync(getBaseRuntimeRoot(), privateDirectory);
  // Only the existence of the marker is checked later; the time in it has no effect on the reset.
  writeFileSync(getTrainingResetMarkerPath(), `${now().toISOString()}\n`, { mode: 0o600 });
}

/** Deletes the training profile if a reset was requested. Returns whether it did. */
export function resetTrainingProfileBeforeBootstrap(args: readonly string[] = process.argv): boolean {
  // The argument reaches one process only, while the marker outlasts restarts until a reset has
  // been carried out.
  const requested = args.includes(resetTrainingArgument) || existsSync(getTrainingResetMarkerPath());
  // A production start leaves the marker alone, so the request waits for the next training start.
  if (!isTrainingMode(args) || !requested) return false;
  // Taken directly and not through getRuntimeRoot, which reads process.argv: if that differed from
  // the arguments given here, it could return the shop's own folder for deletion.
  const trainingRoot = getTrainingRuntimeRoot();
  if (!isInside(trainingRoot, getBaseRuntimeRoot())) {
    throw new Error("Le profil de formation ne se trouve pas dans la racine runtime autorisée.");
  }
  rmSync(trainingRoot, { recursive: true, force: true });
  // The marker goes last. If deleting the profile throws, the request survives and is tried again
  // at the next training start.
  rmSync(getTrainingResetMarkerPath(), { force: true });
  return true;
}

export function buildRuntimeRelaunchArgs(
  currentArgs: readonly string[],
  mode: RuntimeMode,
  options: { resetTrainingProfile?: boolean } = {},
): string[] {
  // Both arguments are stripped first, so repeated relaunches neither pile them up nor repeat an
  // old reset.
  const kept = currentArgs.filter((arg) => arg !== trainingArgument && arg !== resetTrainingArgument);
  if (mode === "production") return kept;
  return [...kept, trainingArgument, ...(options.resetTrainingProfile ? [resetTrainingArgument] : [])];
}
