/*
 * Draws the column of buttons beside a page that can hide the sidebar: a menu toggle and, at the
 * till, the actions of the cash desk. It keeps no menu or panel state itself; the frame passes
 * both in and changes them through the callbacks. Refreshing and adding a service go out as window
 * events, so the buttons need no link to the page that reacts.
 */
import { Banknote, ConciergeBell, Inbox, Lock, Menu, RefreshCw } from "lucide-react";
import { askForNews } from "../ask-for-news.ts";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { useFailureToast } from "../contexts/toast.tsx";
import { useBusy } from "../hooks/use-busy.ts";
import { Button, type ButtonProps } from "../kit/index.ts";
import { addServiceEvent, emitWindowEvent, refreshEvent } from "../window-events.ts";
import type { CashPanel } from "./cash-panels.tsx";
import styles from "./frame.module.css";

interface ActionStackProps {
  isMenuHidden: boolean;
  onMenuToggle: () => void;
  /** The till has its own actions below. */
  till: { openPanel: CashPanel | null; onOpenPanel: (panel: CashPanel) => void } | null;
}

/** At the left edge of the pages that may take the whole window. */
export function ActionStack({ isMenuHidden, onMenuToggle, till }: ActionStackProps) {
  const { t } = useI18n();
  // The title names what a click will do, not the present state. This button stays when the
  // sidebar is hidden, so it is also the way to bring it back.
  return (
    <div className={styles.actionStack}>
      <StackButton
        icon={Menu}
        title={t(isMenuHidden ? "nav.shell.showSidebar" : "nav.shell.hideSidebar")}
        onClick={onMenuToggle}
      />
      {till && <TillActions {...till} />}
    </div>
  );
}

/**
 * A click asks for a panel by name and doesn't toggle it: pressing the button of an open panel
 * asks for the same one again.
 */
function TillActions({ openPanel, onOpenPanel }: NonNullable<ActionStackProps["till"]>) {
  const { t } = useI18n();
  const { can, isSessionLocked, lockSession } = useAuth();
  const notifyFailure = useFailureToast();
  const [isLocking, whileLocking] = useBusy();
  // A failed lock ends as a toast inside the wrapped promise, so no rejection reaches
  // `whileLocking`.
  const lock = () => whileLocking(() => lockSession().catch(notifyFailure));
  // Refresh calls `askForNews` in the capture phase, so it runs before the click handler emits the
  // refresh event. Adding a service needs both rights, or the button is left out; a locked session
  // merely disables it.
  return (
    <>
      <StackButton icon={Lock} title={t("nav.shell.lockPos")} disabled={isLocking} onClick={lock} />
      <StackButton
        icon={RefreshCw}
        title={t("nav.shell.refreshPos")}
        onClickCapture={askForNews}
        onClick={() => emitWindowEvent(refreshEvent)}
      />
      <StackButton
        icon={Banknote}
        title={t("nav.shell.cashOperations")}
        aria-expanded={openPanel === "operations"}
        aria-controls="cash-operations-panel"
        onClick={() => onOpenPanel("operations")}
      />
      <StackButton
        icon={Inbox}
        title={t("nav.shell.openCashDrawer")}
        aria-expanded={openPanel === "drawer"}
        onClick={() => onOpenPanel("drawer")}
      />
      {can("sales.create") && can("products.read") && (
        <StackButton
          icon={ConciergeBell}
          title={t("services.add")}
          disabled={isSessionLocked}
          onClick={() => emitWindowEvent(addServiceEvent)}
        />
      )}
    </>
  );
}

/**
 * The props are spread last, so a caller could override the type or variant.
 */
const StackButton = (props: ButtonProps) => <Button type="button" variant="secondary" {...props} />;
