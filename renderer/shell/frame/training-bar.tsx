/*
 * Draws the bar with a link to the training page, the progress and a button back to production. It
 * doesn't ask for the mode itself, so whoever renders it decides when it appears.
 */
import { GraduationCap, Store } from "lucide-react";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeMode } from "../contexts/runtime-mode.tsx";
import { useFailureToast } from "../contexts/toast.tsx";
import { useTraining } from "../contexts/training.tsx";
import { Button, PageLink } from "../kit/index.ts";
import styles from "./frame.module.css";

/** Shown above every page, so that nobody mistakes the training profile for production. */
export function TrainingBar() {
  const { t } = useI18n();
  // The switching flag comes from the shared runtime mode, so the button also shows a switch that
  // was started elsewhere.
  const { switching, switchMode } = useRuntimeMode();
  const { dashboard } = useTraining();
  const notifyFailure = useFailureToast();
  // Until the dashboard is there, the text counts 0 of 0.
  const progress = { completed: dashboard?.completedCount ?? 0, total: dashboard?.totalCount ?? 0 };
  return (
    <div className={styles.trainingBar}>
      <PageLink to="/training" className="row">
        <GraduationCap className="icon" />
        <b>{t("training.modeBar.label")}</b>
      </PageLink>
      <span>{t("training.modeBar.isolation")}</span>
      <span className="push">{t("training.modeBar.progress", progress)}</span>
      <Button
        type="button"
        variant="secondary"
        icon={Store}
        loading={switching}
        onClick={() => switchMode("production").catch(notifyFailure)}
      >
        {t("training.actions.exit")}
      </Button>
    </div>
  );
}
