// What stands beside the missions: the progress, what the profile is cut off from, and its accounts.
import { trainingAccounts, trainingPassword, trainingRoles } from "../../../shared/training/accounts.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Bar, Card, Fact, Facts } from "../../shell/kit/index.ts";
import styles from "./training.module.css";

/**
 * The name is used twice, as the card's eyebrow and as the label of the progress bar for screen
 * readers.
 */
export function ProgressCard({ completed, total }: { completed: number; total: number }) {
  const { t } = useI18n();
  // Without the check, 0 of 0, as the page passes before a dashboard is there, would give NaN. 2
  // of 6 come to 33.33 and are shown as 33.
  const percent = total === 0 ? 0 : Math.round((completed / total) * 100);
  const name = t("training.progress.eyebrow");
  return (
    <Card eyebrow={name} heading={t("training.progress.count", { completed, total })}>
      <b className={styles.percent}>{percent} %</b>
      <div role="progressbar" aria-label={name} aria-valuemin={0} aria-valuemax={100} aria-valuenow={percent}>
        <Bar percent={percent} tone="success" />
      </div>
      <p className="footnote">{t("training.progress.note")}</p>
    </Card>
  );
}

export function SafetyCard() {
  const { t } = useI18n();
  return (
    <Card heading={t("training.safety.title")}>
      <p className="small soft">{t("training.safety.description")}</p>
    </Card>
  );
}

/**
 * The rows follow the order of trainingRoles. A role is also the end of its label's translation
 * key and the index of its account, so a new role needs both. The password in the footnote is one
 * for all the accounts.
 */
export function CredentialsCard() {
  const { t } = useI18n();
  return (
    <Card heading={t("training.credentials.title")} description={t("training.credentials.description")}>
      <Facts across={1} close>
        {trainingRoles.map((role) => (
          <Fact key={role} label={t(`training.credentials.${role}`)}>
            {trainingAccounts[role].username} · PIN {trainingAccounts[role].pin}
          </Fact>
        ))}
      </Facts>
      <p className="footnote">{t("training.credentials.password", { password: trainingPassword })}</p>
    </Card>
  );
}
