/*
 * Draws the top of the purchases page, with its key figures and the row of workspaces to choose
 * from, and a smaller heading that the workspaces use for themselves. The figures are computed
 * from the complete list handed in, so they do not move when a filter changes. No state is kept
 * here: the chosen workspace comes in as a prop and a choice goes out through a callback, which
 * leaves the page free to ask before it switches.
 */
import { Clock, History, PackageCheck, Plus } from "lucide-react";
import type { ReactNode } from "react";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Fact, Facts, PageHead, Stages, Step } from "../../shell/kit/index.ts";
import { Cost } from "./cost.tsx";
import { type Purchase, purchaseFigures } from "./purchase-rules.ts";
import styles from "./purchases.module.css";

/**
 * Names what the page shows below the stages. PENDING and HISTORY are two views of one list,
 * CREATE and RECEIVE are forms.
 */
export type Workspace = "CREATE" | "PENDING" | "RECEIVE" | "HISTORY";

interface PurchasesHeadProps {
  /** All that are loaded, whatever the filters. */
  purchases: readonly Purchase[];
  /**
   * The one really shown, which can differ from the one last chosen when a permission is lacking.
   */
  workspace: Workspace;
  /** Whether the selected order can be received. */
  canReceive: boolean;
  /**
   * A request, not a fact: the page may ask about unsaved quantities first and stay where it is.
   */
  onWorkspace: (workspace: Workspace) => void;
}

export function PurchasesHead({ purchases, workspace, canReceive, onWorkspace }: PurchasesHeadProps) {
  const { t } = useI18n();
  // Needed for CREATE alone. The permission to receive is already part of canReceive.
  const { can } = useAuth();
  // The date is taken anew at each render, so the figure for this month follows the clock the next
  // time the head is drawn, without a timer.
  const figures = purchaseFigures(purchases, new Date());
  return (
    <>
      <PageHead title={t("purchases.page.title")} description={t("purchases.page.description")}>
        <section aria-label={t("purchases.metrics.aria")} className={styles.figures}>
          <Facts close>
            {(["pending", "partial", "receivedThisMonth"] as const).map((name) => (
              <Fact key={name} label={t(`purchases.metrics.${name}`)}>
                {figures[name]}
              </Fact>
            ))}
            <Fact label={t("purchases.metrics.openValue")}>
              <Cost cents={figures.openValueCents} />
            </Fact>
          </Facts>
        </section>
      </PageHead>
      <Stages
        label={t("purchases.workspace.aria")}
        choices={[
          { value: "CREATE", label: t("purchases.workspace.create"), icon: Plus, disabled: !can("purchases.create") },
          { value: "PENDING", label: t("purchases.workspace.pending"), icon: Clock },
          { value: "RECEIVE", label: t("purchases.workspace.receive"), icon: PackageCheck, disabled: !canReceive },
          { value: "HISTORY", label: t("purchases.workspace.history"), icon: History },
        ]}
        value={workspace}
        onValue={onWorkspace}
      >
        <span>{t("purchases.workspace.directSupply")}</span>
      </Stages>
    </>
  );
}

interface ZoneHeadProps {
  /**
   * Left out, the title stands without a step mark.
   */
  step?: string;
  title: string;
  description: string;
  /** At the right. */
  children: ReactNode;
}

/** Says what the workspace under it is for. */
export function ZoneHead({ step, title, description, children }: ZoneHeadProps) {
  return (
    <header className="section-head">
      <div>
        <div className="row">
          {step && <Step>{step}</Step>}
          <h2>{title}</h2>
        </div>
        <p className="small soft">{description}</p>
      </div>
      <div className="push">{children}</div>
    </header>
  );
}
