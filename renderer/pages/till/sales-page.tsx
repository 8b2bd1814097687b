/*
 * Sets up the till page. It creates one till store per session token, passes settings, permissions
 * and the lock state on to it whenever they change, and offers it to the components below through
 * a context. The layout inside that context connects the store to page-wide events, shortcuts and
 * news, and asks before the page is left with something that would be lost.
 */
import { useEffect, useLayoutEffect, useState } from "react";
import { useNavigate } from "react-router";
import { translate } from "../../../shared/translations/index.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useRuntimeSettings } from "../../shell/contexts/runtime-settings.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useNews } from "../../shell/hooks/use-news.ts";
import { useWindowEvent } from "../../shell/hooks/use-window-event.ts";
import { ask } from "../../shell/kit/index.ts";
import { activeLanguage } from "../../shell/language.ts";
import { service } from "../../shell/service.ts";
import { addServiceEvent, refreshEvent } from "../../shell/window-events.ts";
import { openServicePicker } from "./catalog/catalog-actions.ts";
import { PayZone } from "./payment/pay-zone.tsx";
import { QuickActions } from "./quick-actions/quick-actions.tsx";
import styles from "./sales-page.module.css";
import { ScanBar } from "./scanner/scan-bar.tsx";
import { focusScanLater } from "./scanner/scanner-focus.ts";
import { useFocusAfterPress } from "./scanner/use-scanner.ts";
import { Messages, SessionHeader } from "./session-header.tsx";
import { useShortcuts } from "./shortcuts.ts";
import { followNews, refreshTill } from "./store/news.ts";
import { startTill } from "./store/start-till.ts";
import { isScannerBlocked, type Surroundings } from "./store/state.ts";
import { createTill, type Till } from "./store/till.ts";
import { TillContext, useTill, useTillValue } from "./store/use-till.ts";
import { leftoversText } from "./ticket/leftovers.ts";
import { TicketTable } from "./ticket/ticket-table.tsx";
import { unconfirmedDiscounts } from "./ticket/unconfirmed.ts";
import { TillDialogs } from "./till-dialogs.tsx";

const refocusDelayMs = 80;

/**
 * Renders nothing until the settings are there, since the store is created with them. The token is
 * the key, so a new token remounts the provider and starts with a fresh store instead of carrying
 * over the old ticket.
 */
export function SalesPage() {
  const token = useToken();
  const { can, isSessionLocked } = useAuth();
  const { settings } = useRuntimeSettings();
  return (
    settings && <TillProvider key={token} token={token} settings={settings} can={can} isLocked={isSessionLocked} />
  );
}

function TillProvider({ token, settings, can, isLocked }: Surroundings & { token: string }) {
  const notify = useToast();
  const navigate = useNavigate();
  const { refreshUser } = useAuth();
  // The initialiser runs on mount only, so the store survives every later render. Values that
  // change must therefore reach it through `till.set` or be asked for at the time of the call.
  const [till] = useState(() => {
    const created: Till = createTill(
      {
        service,
        token,
        // Asks for the language on each call, so a store that outlives a change of language still
        // gives the right texts.
        t: (key, ...parameters) => translate(activeLanguage(), key, ...parameters),
        notify,
        confirm: ask,
        navigate: (path) => void navigate(path),
        refreshUser,
        // The check is passed as a function so that it can read the state when the delay is over.
        // A dialog may have opened in the meantime.
        refocusScanner: () => focusScanLater(refocusDelayMs, () => isScannerBlocked(created.get())),
      },
      { settings, can, isLocked },
    );
    return created;
  });
  // A layout effect runs before the browser paints and before the `startTill` effect below, so the
  // store knows of a lock or a changed permission before either.
  useLayoutEffect(() => till.set({ settings, can, isLocked }), [till, settings, can, isLocked]);
  // What `startTill` returns goes to React as the clean-up for leaving the page.
  useEffect(() => startTill(till), [till]);
  return (
    <TillContext value={till}>
      <TillLayout />
    </TillContext>
  );
}

/**
 * Has to be rendered inside `TillContext`, because it and its hooks take the till from there.
 */
function TillLayout() {
  const till = useTill();
  // The catalog makes only the ticket zone inert. The pay zone lies outside that element and stays
  // usable.
  const isCovered = useTillValue(({ dialog }) => dialog?.kind === "catalog");
  useLeftoversGuard();
  useUnconfirmedGuard();
  useTouchSizes();
  useShortcuts();
  useFocusAfterPress();
  useWindowEvent(refreshEvent, () => void refreshTill(till));
  useNews(() => followNews(till));
  useWindowEvent(addServiceEvent, () => openServicePicker(till));

  return (
    <div className={styles.till} data-till>
      <main className={styles.ticketZone} inert={isCovered}>
        <SessionHeader />
        <Messages />
        <ScanBar />
        <QuickActions />
        <TicketTable />
      </main>
      <PayZone />
      <TillDialogs />
    </div>
  );
}

/** The service keeps a ticket that has lines. What is left of any other would be gone without a word. */
function useLeftoversGuard() {
  const { t } = useI18n();
  // Null switches the guard off; any text switches it on and opens the question, so the cashier
  // reads what would be lost.
  const leftovers = useTillValue((state) => leftoversText(state, t));
  useLeaveGuard(leftovers !== null, {
    title: t("sales.posUi.returnGuard.title"),
    text: `${leftovers} ${t("sales.posUi.cart.notKept")}`,
    confirmLabel: t("sales.posUi.cart.leave"),
    tone: "danger",
  });
}

/**
 * Covers discounts that were entered but not confirmed. Only whether there are any matters, so the
 * list is reduced to a yes or no.
 */
function useUnconfirmedGuard() {
  const { t } = useI18n();
  const isTyped = useTillValue((state) => unconfirmedDiscounts(state, t).length > 0);
  useLeaveGuard(isTyped, unsavedChangesQuestion(t));
}

/** On the body, so that the dialogs get the till's larger controls too. */
function useTouchSizes() {
  // Set before the first paint, so the controls don't jump in size. The clean-up matters because
  // the body outlives this page, and other pages would keep the class.
  useLayoutEffect(() => {
    document.body.classList.add("till");
    return () => document.body.classList.remove("till");
  }, []);
}
