/*
 * Shows one training mission as a card: its state, difficulty, instructions, the criteria of its
 * last evaluation and the buttons that move it on. The three tables turn the codes of the scenario
 * into translation keys and tones, and ScenarioCard builds its texts from them. ScenarioActions
 * calls the training context to start or evaluate the mission. The card keeps no state of its own,
 * so a change shows once new props arrive.
 */
import { Circle, CircleCheck } from "lucide-react";
import { useNavigate } from "react-router";
import {
  type TrainingCriterion,
  type TrainingDashboardScenario,
  trainingCriterionCodes,
} from "../../../shared/training/scenarios.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useFailureToast, useToast } from "../../shell/contexts/toast.tsx";
import { useTraining } from "../../shell/contexts/training.tsx";
import { Badge, Button, Card, classNames, Step } from "../../shell/kit/index.ts";
import styles from "./training.module.css";

/**
 * The ids are written with hyphens, the translation keys without. The literal types kept by "as
 * const" let the compiler check the keys composed from them.
 */
const scenarioTranslationKeys = {
  "open-cash-exact": "openCashExact",
  "cash-sale-change": "cashSaleChange",
  "mixed-payment": "mixedPayment",
  "customer-credit": "customerCredit",
  "partial-return": "partialReturn",
  "close-with-difference": "closeWithDifference",
} as const;

const difficulties = {
  BEGINNER: { key: "beginner", tone: "info" },
  INTERMEDIATE: { key: "intermediate", tone: "warning" },
  ADVANCED: { key: "advanced", tone: "danger" },
} as const;

/**
 * The tone colours both the badge and the edge of the card, and the action names the main button:
 * COMPLETED gives "training.actions.retry".
 */
const states = {
  NOT_STARTED: { key: "notStarted", tone: "neutral", action: "start" },
  IN_PROGRESS: { key: "inProgress", tone: "warning", action: "continue" },
  COMPLETED: { key: "completed", tone: "success", action: "retry" },
} as const;

/** No line breaks between an amount and its currency, or just inside French quotation marks. */
const keepSignsAttached = (text: string) => text.replaceAll(/(?<=«) | (?=[»;]|\$(?!\d))/g, "\u00a0");

export function ScenarioCard({ scenario, position }: { scenario: TrainingDashboardScenario; position: number }) {
  const { t } = useI18n();
  // The common start of the mission's keys: "mixed-payment" gives
  // "training.scenarios.mixedPayment", to which title, summary and instructions are added.
  const texts = `training.scenarios.${scenarioTranslationKeys[scenario.id]}` as const;
  const state = states[scenario.state];
  const difficulty = difficulties[scenario.difficulty];
  return (
    <Card
      as="article"
      aria-label={t(`${texts}.title`)}
      className={styles.scenario}
      edge={state.tone}
      tone={scenario.state === "IN_PROGRESS" ? "elevated" : "default"}
    >
      <div className="row">
        <Step>{position}</Step>
        <Badge tone={state.tone}>{t(`training.state.${state.key}`)}</Badge>
        <Badge tone={difficulty.tone} plain className="push">
          {t(`training.difficulty.${difficulty.key}`)}
        </Badge>
      </div>
      <div>
        <h3 className={styles.title}>{t(`${texts}.title`)}</h3>
        <p className="small soft">{t(`${texts}.summary`)}</p>
        <p className="small soft">
          {t("training.scenarioList.minutes", { count: scenario.estimatedMinutes })} ·{" "}
          {t("training.scenarioList.attempts", { count: scenario.attempts })}
        </p>
      </div>
      <div>
        <span className="eyebrow">{t("training.scenarioList.mission")}</span>
        <p>{keepSignsAttached(t(`${texts}.instructions`))}</p>
      </div>
      {scenario.lastCriteria.length > 0 && (
        <ul className={styles.criteria}>
          {scenario.lastCriteria.map((criterion) => (
            <Criterion key={criterion.code} {...criterion} />
          ))}
        </ul>
      )}
      <ScenarioActions scenario={scenario} />
    </Card>
  );
}

function Criterion({ code, passed }: TrainingCriterion) {
  const { t } = useI18n();
  // The progress file may have been written by another version, with other criteria.
  const known = trainingCriterionCodes.find((candidate) => candidate === code);
  // The icon carries the result for screen readers too. A criterion that wasn't passed borrows the
  // label of a mission not started.
  const Mark = passed ? CircleCheck : Circle;
  return (
    <li className={classNames("row small", passed && "good")} data-passed={passed}>
      <Mark className="icon" role="img" aria-label={t(`training.state.${passed ? "completed" : "notStarted"}`)} />
      {known ? keepSignsAttached(t(`training.criteria.${known}`)) : code}
    </li>
  );
}

function ScenarioActions({ scenario: { id, state, route } }: { scenario: TrainingDashboardScenario }) {
  const { t } = useI18n();
  const { workingScenarioId, startScenario, evaluateScenario } = useTraining();
  const navigate = useNavigate();
  const notify = useToast();
  const notifyFailure = useFailureToast();
  const isRunning = state === "IN_PROGRESS";
  // The context names one working mission for all cards, so just the card with that id shows its
  // buttons as loading.
  const isWorking = workingScenarioId === id;

  async function open() {
    // A running mission is only opened again, without a new start. Otherwise the start has to
    // succeed first: when it fails, the navigation is skipped and the button's catch reports the
    // failure.
    if (!isRunning) await startScenario(id);
    await navigate(route);
  }

  async function evaluate() {
    // Missing criteria are an ordinary result with a neutral message. Only a rejected call reaches
    // the failure toast.
    const { completed } = await evaluateScenario(id);
    if (completed) notify(t("training.messages.completed"), "good");
    else notify(t("training.messages.incomplete"));
  }

  // A mission in progress has two buttons, to continue and to validate. In the other states there
  // is just the first, in its secondary look.
  return (
    <footer className={styles.actions}>
      <Button
        type="button"
        variant={isRunning ? "primary" : "secondary"}
        loading={isWorking}
        onClick={() => open().catch(notifyFailure)}
      >
        {t(`training.actions.${states[state].action}`)}
      </Button>
      {isRunning && (
        <Button type="button" variant="success" loading={isWorking} onClick={() => evaluate().catch(notifyFailure)}>
          {t("training.actions.validate")}
        </Button>
      )}
    </footer>
  );
}
