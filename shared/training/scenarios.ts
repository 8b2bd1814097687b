/** The six missions of the training profile, in the order of a day at the till. */
export const trainingScenarioDefinitions = [
  { id: "open-cash-exact", route: "/cash", difficulty: "BEGINNER", estimatedMinutes: 4 },
  { id: "cash-sale-change", route: "/sales", difficulty: "BEGINNER", estimatedMinutes: 5 },
  { id: "mixed-payment", route: "/sales", difficulty: "INTERMEDIATE", estimatedMinutes: 6 },
  { id: "customer-credit", route: "/sales", difficulty: "INTERMEDIATE", estimatedMinutes: 6 },
  { id: "partial-return", route: "/returns/new", difficulty: "ADVANCED", estimatedMinutes: 8 },
  { id: "close-with-difference", route: "/cash", difficulty: "ADVANCED", estimatedMinutes: 6 },
] as const;

/**
 * A union of the six literal entries, so a new entry above widens this type and the id type with
 * it.
 */
export type TrainingScenarioDefinition = (typeof trainingScenarioDefinitions)[number];
export type TrainingScenarioId = TrainingScenarioDefinition["id"];

/** Each has its text under the same name in `training.criteria`. */
export const trainingCriterionCodes = [
  "cashSessionOpened",
  "openingBalanced",
  "coffeeSold",
  "cashReceivedFive",
  "changeTwo",
  "sandwichSold",
  "cashPart",
  "cardPart",
  "vipSelected",
  "creditPayment",
  "trainingReceiptUsed",
  "oneItemReturned",
  "itemRestocked",
  "cashSessionClosed",
  "differenceRecorded",
  "differenceExplained",
] as const;
/**
 * Derived from the list, so a code is added or renamed there and nowhere else.
 */
export type TrainingCriterionCode = (typeof trainingCriterionCodes)[number];

export interface TrainingCriterion {
  /**
   * Any string is accepted here, not just a `TrainingCriterionCode`, so a misspelt code still
   * compiles.
   */
  code: string;
  passed: boolean;
}

/**
 * The intersection applies to each member of the union, so an id stays tied to its own route:
 * "partial-return" only goes with "/returns/new".
 */
export type TrainingDashboardScenario = TrainingScenarioDefinition & {
  state: "NOT_STARTED" | "IN_PROGRESS" | "COMPLETED";
  attempts: number;
  startedAt: string | null;
  completedAt: string | null;
  /**
   * Null is not allowed: a scenario without criteria needs an empty array.
   */
  lastCriteria: TrainingCriterion[];
};

export interface TrainingDashboard {
  /**
   * Null when no scenario is active.
   */
  activeScenarioId: TrainingScenarioId | null;
  completedCount: number;
  totalCount: number;
  scenarios: TrainingDashboardScenario[];
}

export interface TrainingEvaluation {
  scenarioId: TrainingScenarioId;
  /**
   * Stored beside the criteria; the type does not force the two to agree.
   */
  completed: boolean;
  criteria: TrainingCriterion[];
  evaluatedAt: string;
}
