/*
 * Shows the card of secondary actions beside the sale: a toolbar and, below it, the panel of the
 * action that is chosen. The choice lives in the store as quickAction, so other code, such as
 * expectArticle, can close a panel without knowing this component. Toolbar writes that value and
 * ActionPanel turns it into content. The remaining tools skip the panel: they open a list or a
 * dialog, or work on the last sale. Whatever changes the ticket goes through the shared actions,
 * never through state kept here.
 */
import { BadgePercent, Clock, Eye, NotebookPen, Pause, Printer, RotateCcw, Trash2, UserRound } from "lucide-react";
import type { ComponentProps, ReactElement } from "react";
import { missingForReturn } from "../../../../shared/returns/return-permissions.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeMode } from "../../../shell/contexts/runtime-mode.tsx";
import { Button, Card, type Icon, Input, submitOnly } from "../../../shell/kit/index.ts";
import { missingPermissionsText } from "../../users/roles/permission-labels.ts";
import { canPreviewReceipt, canPrintReceipt, previewReceipt, printReceipt } from "../checkout/receipt-actions.ts";
import { awaitsCustomer } from "../payment/gates.ts";
import { visibleSuspendedRecoveries } from "../recovery/candidate.ts";
import { openReturnFlow, openSuspendedList, openSuspensionDialog } from "../recovery/suspension-actions.ts";
import { isOccupied, type QuickAction } from "../store/state.ts";
import { useTill, useTillState, useTillValue } from "../store/use-till.ts";
import { isBegun, noteMaxLength } from "../ticket/ticket.ts";
import { changeTicket } from "../ticket/ticket-actions.ts";
import { CustomerPanel, removeCustomerAndSearch } from "./customer-panel.tsx";
import { DiscountsPanel } from "./discounts-panel.tsx";
import styles from "./quick-actions.module.css";

export function QuickActions() {
  const action = useTillValue((state) => state.quickAction);
  // What is being submitted must not change any more.
  const isCheckingOut = useTillValue((state) => state.busy === "checkout");
  // inert shuts out pointer, focus and keyboard for the toolbar and the open panel together, so
  // the fields inside need no check of their own for a running checkout.
  return (
    <Card className={styles.card} inert={isCheckingOut}>
      <Toolbar />
      <div className={styles.panel}>
        <ActionPanel action={action} />
      </div>
    </Card>
  );
}

/**
 * The order here is the order on screen. Each key is at once the value of quickAction and the end
 * of a text key, as in sales.posUi.quick.note, so a new entry needs its text and a case in
 * ActionPanel.
 */
const toggles: readonly [QuickAction, Icon][] = [
  ["discounts", BadgePercent],
  ["note", NotebookPen],
  ["client", UserRound],
  ["return", RotateCcw],
  ["suspend", Pause],
];

function Toolbar() {
  const { t } = useI18n();
  const till = useTill();
  const state = useTillState();
  const { isTraining } = useRuntimeMode();
  const { quickAction, lastSale } = state;
  // Pressing the open tool sets null and closes its panel; pressing another one replaces it, so no
  // two panels are open together. With "note" open, "note" gives null and "client" gives "client".
  // The exception for a waiting payment keeps a press from closing the very search it needs.
  function toggle(action: QuickAction) {
    // A payment that waits for its customer has opened that search already.
    if (action === "client" && awaitsCustomer(state)) removeCustomerAndSearch(till);
    else till.set({ quickAction: quickAction === action ? null : action });
  }
  // Preview and print concern lastSale, not the ticket on screen, and stay disabled until there is
  // one. The test of lastSale inside their onClick mainly narrows its type. The clear tool only
  // opens a dialog; the ticket is lost no earlier than its confirmation.
  return (
    <div role="toolbar" aria-label={t("sales.posUi.quick.toolbarAria")} className={styles.toolbar}>
      {toggles.map(([action, icon]) => (
        <Tool
          key={action}
          icon={icon}
          title={t(`sales.posUi.quick.${action}`)}
          aria-pressed={quickAction === action}
          aria-expanded={quickAction === action}
          onClick={() => toggle(action)}
        >
          {t(`sales.posUi.quick.${action}`)}
        </Tool>
      ))}
      <Tool
        icon={Clock}
        title={t("sales.posUi.suspended.pendingTitle")}
        disabled={isOccupied(state)}
        onClick={() => openSuspendedList(till)}
      >
        {t("sales.posUi.suspended.pending", { count: visibleSuspendedRecoveries(state).length })}
      </Tool>
      {isTraining && (
        <Tool
          icon={Eye}
          title={t("sales.posUi.quick.previewTitle")}
          disabled={!lastSale || !canPreviewReceipt(state)}
          onClick={() => lastSale && previewReceipt(till, lastSale)}
        >
          {t("sales.posUi.quick.preview")}
        </Tool>
      )}
      <Tool
        icon={Printer}
        title={t("sales.posUi.quick.printTitle")}
        aria-busy={state.isPrinting}
        disabled={!lastSale || !canPrintReceipt(state)}
        onClick={() => lastSale && printReceipt(till, lastSale)}
      >
        {t("sales.posUi.quick.print")}
      </Tool>
      <Tool
        icon={Trash2}
        title={t("sales.posUi.quick.clearTitle")}
        className={styles.danger}
        disabled={!isBegun(state.ticket) || isOccupied(state)}
        onClick={() => till.set({ dialog: { kind: "clear" } })}
      >
        {t("sales.posUi.quick.clear")}
      </Tool>
    </div>
  );
}

/**
 * The other props are spread after type, so a caller could override it. The default keeps a tool
 * from submitting a form if it is ever placed in one.
 */
function Tool({ icon: ToolIcon, children, ...rest }: ComponentProps<"button"> & { icon: Icon }) {
  return (
    <button type="button" {...rest}>
      <ToolIcon className="icon" />
      {children}
    </button>
  );
}

/**
 * The switch has no default on purpose of its return type: an action added to QuickAction without
 * a case here would let the function end without a value, which strict type checking rejects.
 */
function ActionPanel({ action }: { action: QuickAction | null }): ReactElement {
  const { t, language } = useI18n();
  const till = useTill();
  // An empty ticket has nothing to suspend, and an occupied till must finish first. Only the
  // button is disabled; the panel can still be opened and read.
  const canSuspend = useTillValue((state) => state.ticket.lines.length > 0 && !isOccupied(state));
  // An empty list means that returns are allowed. Otherwise the same list disables the button and
  // replaces the description with the names of what is missing.
  const missingKeys = missingForReturn(useTillValue((state) => state.can));
  // Shared by the return and suspend cases, which have the same structure in the same place. Their
  // key={action} makes React mount a new button when the cashier moves from one to the other; a
  // reused one would not take the focus, because autoFocus works only on mounting.
  const button = { type: "button", variant: "secondary", size: "sm", className: "push", autoFocus: true } as const;
  switch (action) {
    case null:
      return <span className="small soft">{t("sales.posUi.quick.choose")}</span>;
    case "discounts":
      return <DiscountsPanel />;
    case "note":
      return <NotePanel />;
    case "client":
      return <CustomerPanel />;
    case "return":
      return (
        <>
          <span className="small">
            {missingKeys.length > 0
              ? missingPermissionsText(missingKeys, language)
              : t("sales.posUi.quick.returnDescription")}
          </span>
          <Button {...button} key={action} disabled={missingKeys.length > 0} onClick={() => openReturnFlow(till)}>
            {t("sales.posUi.quick.open")}
          </Button>
        </>
      );
    case "suspend":
      return (
        <>
          <span className="small">{t("sales.posUi.quick.suspendDescription")}</span>
          <Button
            {...button}
            key={action}
            id="pos-suspend-cart-button"
            disabled={!canSuspend}
            onClick={() => openSuspensionDialog(till)}
          >
            {t("sales.posUi.quick.suspend")}
          </Button>
        </>
      );
  }
}

/** Each key changes the ticket's note at once; the form only closes the panel. */
function NotePanel() {
  const { t } = useI18n();
  const till = useTill();
  // The field has no draft of its own. Closing the panel from the toolbar therefore loses nothing,
  // and a note changed elsewhere shows up here.
  const note = useTillValue((state) => state.ticket.note);
  // Reached by Enter as well as by the button, since both submit the form. Without the refocus the
  // next scan would have no field waiting for it once this one is gone.
  function close() {
    till.set({ quickAction: null });
    till.refocusScanner();
  }
  return (
    <form className={styles.note} onSubmit={submitOnly(close)}>
      <label htmlFor="ticket-note">{t("sales.posUi.quick.note")}</label>
      <Input
        id="ticket-note"
        size="sm"
        keyboard="text"
        maxLength={noteMaxLength}
        placeholder={t("sales.posUi.quick.notePlaceholder")}
        data-touch-label={t("sales.posUi.quick.saleNote")}
        autoFocus
        value={note}
        onValue={(text) => changeTicket(till, { note: text })}
      />
      <Button variant="secondary" size="sm">
        {t("touchKeyboard.ok")}
      </Button>
    </form>
  );
}
