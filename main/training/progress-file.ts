// The progress of the missions. Its file lies outside the training profile, so that resetting the profile keeps it.
import { randomUUID } from "node:crypto";
import { mkdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { z } from "zod";
import { trainingScenarioDefinitions } from "../../shared/training/scenarios.ts";
import { readJson } from "../../shared/untrusted.ts";
import { now } from "../runtime/clock.ts";
import { durableRename, durableWrite, lstatIfExists, privateDirectory } from "../runtime/files.ts";
import { getTrainingProgressPath } from "../runtime/profile.ts";

export const scenarioIdSchema = z.enum(trainingScenarioDefinitions.map(({ id }) => id));

const attemptSchema = z.object({
  attempts: z.int().min(0),
  startedAt: z.iso.datetime().nullable(),
  /** The latest successful evaluation since the latest start. */
  completedAt: z.iso.datetime().nullable(),
  lastCriteria: z.array(z.object({ code: z.string().min(1).max(100), passed: z.boolean() })).max(20),
});
const entrySchema = z.object({
  activeScenarioId: scenarioIdSchema.nullable(),
  scenarios: z.record(z.string(), attemptSchema),
});
const progressSchema = z.object({ version: z.literal(1), users: z.record(z.string(), entrySchema) });

export type TrainingAttempt = z.infer<typeof attemptSchema>;
export type TrainingProgressEntry = z.infer<typeof entrySchema>;
export type TrainingProgress = z.infer<typeof progressSchema>;

const emptyProgress = (): TrainingProgress => ({ version: 1, users: {} });

/** A file with unusable content is set aside. A file that can't be read is an error: it may be readable again soon. */
export function readProgress(): TrainingProgress {
  const file = getTrainingProgressPath();
  if (!lstatIfExists(file)) return emptyProgress();
  const progress = progressSchema.safeParse(readJson(readFileSync(file, "utf8")));
  if (progress.success) return progress.data;
  try {
    durableRename(file, `${file}.corrupt-${now().getTime()}`);
  } catch {
    // Training goes on without the copy.
  }
  return emptyProgress();
}

export function writeProgress(progress: TrainingProgress): void {
  const file = getTrainingProgressPath();
  const folder = path.dirname(file);
  mkdirSync(folder, privateDirectory);
  const temporary = path.join(folder, `.training-progress-${randomUUID()}.tmp`);
  durableWrite(file, `${JSON.stringify(progress, null, 2)}\n`, 0o600, temporary);
}
