import type { ReactNode } from "react";
import styles from "./boot-screen.module.css";
import { useI18n } from "./contexts/i18n.tsx";
import { Button, classNames } from "./kit/index.ts";

interface BootScreenProps {
  /** Why the application can't start. Without an error it is still loading. */
  error?: string | null;
  onRetry?: () => void;
  /** Another way out. */
  children?: ReactNode;
}

/** Fills the window until there is something to work with. */
export function BootScreen({ error, onRetry, children }: BootScreenProps) {
  const { t } = useI18n();
  if (!error) {
    return (
      <main className={classNames(styles.screen, styles.waiting)} aria-busy="true">
        <p>{t("common.messages.loadingApp")}</p>
      </main>
    );
  }
  return (
    <main className={styles.screen}>
      <p role="alert">{error}</p>
      <div className="row">
        {children}
        <Button type="button" onClick={onRetry}>
          {t("common.actions.retry")}
        </Button>
      </div>
    </main>
  );
}
