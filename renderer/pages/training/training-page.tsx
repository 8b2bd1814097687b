/*
 * Lays out the training page: the missions in a list, the cards about the profile beside them, and
 * buttons to reset or leave the training. The missions and their progress come from the training
 * context, the mode and the reset of the shop's data from the runtime mode context. Both resets
 * pass through one confirmation dialog, whose subject is the page's only state of its own.
 * Failures of the actions started here end in a toast, while the training context's error has its
 * own line with a retry.
 */
import { useState } from "react";
import { Navigate } from "react-router";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useRuntimeMode } from "../../shell/contexts/runtime-mode.tsx";
import { useFailureToast, useToast } from "../../shell/contexts/toast.tsx";
import { useTraining } from "../../shell/contexts/training.tsx";
import { Button, ConfirmDialog, classNames, ErrorLine, PageHead } from "../../shell/kit/index.ts";
import { CredentialsCard, ProgressCard, SafetyCard } from "./profile-cards.tsx";
import { ScenarioCard } from "./scenario-card.tsx";
import styles from "./training.module.css";

/** What is to be reset: the progress of the missions, or the data of the training shop. */
type Reset = "progress" | "profile";

export function TrainingPage() {
  const { t } = useI18n();
  const { isTraining, switching, switchMode, resetTrainingProfile } = useRuntimeMode();
  const { dashboard, loading, error, refresh, resetProgress } = useTraining();
  const notify = useToast();
  const notifyFailure = useFailureToast();
  // Null means that no dialog is open. The value also completes the dialog's translation keys:
  // "progress" gives "training.confirm.progressTitle" and "training.confirm.progressDescription".
  const [confirmAction, setConfirmAction] = useState<Reset | null>(null);
  // This has to stay below the hooks, since React needs the same hooks in the same order at each
  // render. The exit button doesn't navigate: once the mode is no longer training, this line
  // leaves the page, and "replace" keeps it out of the history.
  if (!isTraining) return <Navigate to="/" replace />;

  async function confirmReset(reset: Reset) {
    // The dialog closes before the work starts, so a failure is told on the page and a new try
    // begins with a new question.
    setConfirmAction(null);
    // The promise is returned so that the caller's catch also gets its rejection. No message of
    // success is given here for this reset.
    if (reset === "profile") return resetTrainingProfile();
    await resetProgress();
    notify(t("training.messages.progressReset"), "good");
  }

  return (
    <main className={classNames("page", styles.page)}>
      <PageHead
        eyebrow={t("training.page.eyebrow")}
        title={t("training.page.title")}
        description={t("training.page.description")}
      >
        <Button type="button" variant="ghost" onClick={() => setConfirmAction("progress")}>
          {t("training.actions.resetProgress")}
        </Button>
        <Button type="button" variant="secondary" onClick={() => setConfirmAction("profile")}>
          {t("training.actions.resetData")}
        </Button>
        <Button
          type="button"
          variant="secondary"
          loading={switching}
          onClick={() => switchMode("production").catch(notifyFailure)}
        >
          {t("training.actions.exit")}
        </Button>
      </PageHead>

      <ErrorLine onRetry={refresh}>{error}</ErrorLine>

      <div className={classNames("with-aside", styles.layout)}>
        <section className="stack" aria-busy={loading}>
          <header className="row">
            <div>
              <span className="eyebrow">{t("training.scenarioList.eyebrow")}</span>
              <h2>{t("training.scenarioList.title")}</h2>
            </div>
            {loading && <span className="spinner" aria-hidden="true" />}
          </header>
          <div className={styles.scenarios}>
            {dashboard?.scenarios.map((scenario, index) => (
              <ScenarioCard key={scenario.id} scenario={scenario} position={index + 1} />
            ))}
          </div>
        </section>
        <div className="stack">
          <ProgressCard completed={dashboard?.completedCount ?? 0} total={dashboard?.totalCount ?? 0} />
          <SafetyCard />
          <CredentialsCard />
        </div>
      </div>

      {confirmAction && (
        <ConfirmDialog
          open
          tone="danger"
          title={t(`training.confirm.${confirmAction}Title`)}
          confirmLabel={t("training.actions.confirmReset")}
          busy={switching || loading}
          onConfirm={() => confirmReset(confirmAction).catch(notifyFailure)}
          onCancel={() => setConfirmAction(null)}
        >
          <p>{t(`training.confirm.${confirmAction}Description`)}</p>
        </ConfirmDialog>
      )}
    </main>
  );
}
