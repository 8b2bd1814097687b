/*
 * Connects the names of the training operations to the functions that carry them out, with their
 * types checked against `Operations`.
 */
import type { Operations } from "../../bridge/types.ts";
import {
  evaluateTrainingScenario,
  getTrainingDashboard,
  resetTrainingProgress,
  startTrainingScenario,
} from "./scenarios.ts";

export const channels = {
  "training:getDashboard": getTrainingDashboard,
  "training:startScenario": startTrainingScenario,
  "training:evaluateScenario": evaluateTrainingScenario,
  "training:resetProgress": resetTrainingProgress,
} satisfies Operations;
