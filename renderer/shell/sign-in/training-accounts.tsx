/*
 * Lists one button per training role, with its username and PIN in plain sight. A press only
 * reports the pair through onChoose; signing in is left to the parent.
 */
import { trainingAccounts, trainingRoles } from "../../../shared/training/accounts.ts";
import { useI18n } from "../contexts/i18n.tsx";
import { Button } from "../kit/index.ts";
import styles from "./sign-in.module.css";

/** The training profile shows its PINs on purpose: anybody may try each role. */
export function TrainingAccounts({ onChoose }: { onChoose: (account: { username: string; pin: string }) => void }) {
  const { t } = useI18n();
  return (
    <section>
      <h3>{t("training.login.quickAccess")}</h3>
      <p className="small soft">{t("training.login.quickAccessDescription")}</p>
      <div className={styles.accounts}>
        {trainingRoles.map((role) => {
          // Picks out the two values that onChoose promises, so nothing else an account may hold
          // is passed on. The button shows the same two.
          const { username, pin } = trainingAccounts[role];
          return (
            <Button key={role} type="button" variant="secondary" onClick={() => onChoose({ username, pin })}>
              {t(`training.credentials.${role}`)}
              <small>
                {username} · {pin}
              </small>
            </Button>
          );
        })}
      </div>
    </section>
  );
}
