/*
 * Shows at the top whether a cash day is open, and if so on which register, by whom and since
 * when. The presence of a session alone decides the icon, the tone, the heading and the badge.
 */
import { Lock, Wallet } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Card, Fact, Facts, Sign, StatusBadge } from "../../../shell/kit/index.ts";
import { storedWords } from "../../../shell/stored-words.ts";
import type { CashSessionView } from "../records.ts";
import styles from "./cash-day.module.css";

/**
 * The status within the session is not consulted: whatever is passed is presented as open, so the
 * caller must pass null once the day is closed. With null the register and the name fall back to
 * "-".
 */
export function CashSessionBanner({ session }: { session: CashSessionView | null }) {
  const { t } = useI18n();
  return (
    <Card density="compact" className="banner">
      <Sign size="lg" tone={session ? "success" : "neutral"} icon={session ? Wallet : Lock} />
      <div>
        <span className="eyebrow">{t("cashSession.banner.active")}</span>
        <div className={styles.state}>
          <h2>{t(session ? "cashSession.banner.openDay" : "cashSession.banner.closedDay")}</h2>
          <StatusBadge of="cashSession" status={session ? "OPEN" : "CLOSED"} />
          <span className="small soft">{session?.reference ?? t("cashSession.banner.noOpenSession")}</span>
        </div>
      </div>
      <Facts look="quiet">
        <Fact label={t("cashSession.banner.register")}>{session ? storedWords(session.registerName) : "-"}</Fact>
        <Fact label={t("cashSession.banner.openedBy")}>{session?.openedByName ?? "-"}</Fact>
        <Fact label={t("cashSession.banner.opening")}>{dateTime(session?.openedAt)}</Fact>
      </Facts>
    </Card>
  );
}
