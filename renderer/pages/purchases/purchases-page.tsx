/*
 * Runs the purchases page: it loads the orders, splits them into pending and history, and switches
 * between the lists, the form for a new order and the receipt of goods. Filters, receipt
 * quantities, the new order and the cancel target are held here, so that they outlast the zones
 * that edit them. Filters narrow the loaded orders to the shown ones, from which one is opened,
 * while the selected order is looked up again in the full list. A change goes through the service
 * first, then the lists are loaded again, and last the order is opened in the list that fits its
 * new state.
 */
import { Activity, useCallback, useDeferredValue, useMemo, useState } from "react";
import { listedPurchases } from "../../../shared/catalog/purchase-limits.ts";
import type { LabelKey } from "../../../shared/translations/index.ts";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useBusy } from "../../shell/hooks/use-busy.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useOpenRecord } from "../../shell/hooks/use-open-record.ts";
import { ask, Card, classNames, ErrorLine, NotAllowed, PageHead } from "../../shell/kit/index.ts";
import { CancelDialog } from "./cancel-dialog.tsx";
import { emptyOrder, isBegun } from "./order/order-form.ts";
import { OrderZone } from "./order/order-zone.tsx";
import { type OrderActions, PurchaseList } from "./purchase-list.tsx";
import { PurchasePanel } from "./purchase-panel.tsx";
import { filterPurchases, isAwaitingReceipt, isCancellable, noFilters, type Purchase } from "./purchase-rules.ts";
import { PurchaseSearch } from "./purchase-search.tsx";
import { PurchasesHead, type Workspace } from "./purchases-head.tsx";
import { areSameEntries, everythingArrived } from "./receipt.ts";
import { ReceiptZone } from "./receipt-zone.tsx";
import { usePurchases } from "./use-purchases.ts";

/**
 * The permission is checked in a component of its own, because hooks cannot be called
 * conditionally. Without the permission Purchases is never mounted, so its loading does not start.
 */
export function PurchasesPage() {
  const { t } = useI18n();
  if (useAuth().can("purchases.read")) return <Purchases />;
  return (
    <main className="page">
      <PageHead title={t("purchases.page.title")} />
      <Card>
        <NotAllowed title={t("purchases.page.permissionTitle")}>{t("purchases.page.permissionDescription")}</NotAllowed>
      </Card>
    </main>
  );
}

function Purchases() {
  const { t } = useI18n();
  const { can } = useAuth();
  const { purchases, suppliers, productChoices, isLoading, isMissing, error, reload } = usePurchases();
  const failure = useFailure(error);
  // One busy state for the submits here and for the cancel dialog, which receives it as
  // sharedBusy.
  const busy = useBusy();
  const submitting = useAction(failure, busy);
  const [chosenWorkspace, setWorkspace] = useState<Workspace>("PENDING");
  const [filters, setFilters] = useState(noFilters);
  // An empty set of entries means that all outstanding goods have arrived, so the receipt starts
  // filled in without knowing the order.
  const [receiptEntries, setReceiptEntries] = useState(everythingArrived);
  // The order as it was when cancelling was chosen. On closing, the dialog clears this only if it
  // still holds the same object, so a late close cannot remove the dialog of another order.
  const [cancelTarget, setCancelTarget] = useState<Purchase | null>(null);
  // Held here and not in the order zone, so that the leave guard can see whether an order has been
  // begun.
  const [newOrder, setNewOrder] = useState(emptyOrder);

  const mayOpen = { CREATE: can("purchases.create"), RECEIVE: can("purchases.receive"), PENDING: true, HISTORY: true };
  // Worked out at each render instead of being corrected in the state. If the permission for the
  // chosen workspace goes away, the pending list is shown at once, and the choice takes effect
  // again if the permission returns.
  const workspace = mayOpen[chosenWorkspace] ? chosenWorkspace : "PENDING";
  const isHistory = workspace === "HISTORY";
  const isList = isHistory || workspace === "PENDING";
  // Hundreds of rows follow the filters a moment later, so that typing an amount never waits for them.
  const applied = useDeferredValue(filters);
  // The comparison puts each order in exactly one of the two lists. With isHistory false, the
  // awaited orders stay; with true, the others do. A cancelled order with 5 pieces outstanding is
  // not awaited, so it appears in the history.
  const shown = useMemo(
    () => filterPurchases(purchases, applied).filter((order) => isAwaitingReceipt(order) !== isHistory),
    [purchases, applied, isHistory],
  );
  // As text, equal filters are equal whichever object holds them. The list kind is included
  // because pending and history show different orders under the same filters.
  const searched = [JSON.stringify(applied), String(isHistory)];
  // No other order opens while one is being created or received.
  const [opened, open] = useOpenRecord({ items: shown, isLoading: !isList }, searched, shown[0]);
  // As it is now: another till may have received what was ordered here.
  const selected = purchases.find(({ id }) => id === opened?.id);
  // A code that was scanned into a quantity has left the entries as they were.
  const isReceiptBegun = selected !== undefined && !areSameEntries(selected, receiptEntries, everythingArrived);
  // Covers leaving with a begun order or a begun receipt. Both count even while their workspace is
  // not the one shown.
  useLeaveGuard(isBegun(newOrder) || isReceiptBegun, unsavedChangesQuestion(t));

  // Taken out on its own, so that the actions below depend on this function and not on the whole
  // failure object.
  const { report } = failure;
  // Keeps one identity across renders, because the actions list it as a dependency. It discards
  // the receipt entries without asking, so a caller that must protect them goes through
  // leaveReceipt.
  const show = useCallback((next: Workspace) => {
    setWorkspace(next);
    // Each opening of a receipt starts from what is still expected.
    setReceiptEntries(everythingArrived);
  }, []);
  // Only a begun receipt needs the question, since show would throw its quantities away. A begun
  // order does not: its form stays in newOrder while another workspace is open.
  async function leaveReceipt(next: Workspace) {
    if (!isReceiptBegun || (await ask(unsavedChangesQuestion(t)))) show(next);
  }
  // Joins the permission of the user with the state of the order, so the list and the panel offer
  // the same actions. It is memoised so that rows do not get a new object whenever a filter or a
  // quantity is typed.
  const actions = useMemo<OrderActions>(
    () => ({
      canReceive: (order) => can("purchases.receive") && isAwaitingReceipt(order),
      canCancel: (order) => can("purchases.cancel") && isCancellable(order),
      onReceive(order) {
        // The receipt works on the opened order, so the order is chosen together with the
        // workspace.
        open(order);
        show("RECEIVE");
      },
      onCancel(order) {
        // An older failure would otherwise stand in the error line while the dialog is open.
        report(null);
        setCancelTarget(order);
      },
    }),
    [can, open, show, report],
  );

  /** Loads the lists again, and only then shows the order in the list where it now belongs. */
  async function showChanged(order: Purchase) {
    // The error line is cleared only after a successful reload, so the message of a failed one
    // stays readable. The order is opened in either case.
    if (await reload()) report(null);
    open(order);
    show(isAwaitingReceipt(order) ? "PENDING" : "HISTORY");
  }
  // The request is handed over as a function and called inside the action, so an error thrown
  // while it is being prepared is handled like one from the service. The reload belongs to the
  // same action. If sending fails, showChanged is not reached and the workspace stays open with
  // its entries.
  const submit = (send: () => Promise<Purchase>, done: LabelKey, onFailure?: (error: unknown) => void) =>
    submitting.run(async () => showChanged(await send()), { done: t(done), keepsFailure: true, onFailure });
  /** When the service refuses, the order has changed since it was loaded: the next attempt needs it as it is now. */
  const reloadWhenRefused = (error: unknown) => error instanceof TranslatedError || void reload();

  return (
    <main className={classNames("page", isList && "fixed")}>
      <PurchasesHead
        purchases={purchases}
        workspace={workspace}
        canReceive={selected !== undefined && actions.canReceive(selected)}
        onWorkspace={leaveReceipt}
      />
      <ErrorLine>{failure.text}</ErrorLine>
      {/* What is typed into an order or a search stays while another workspace is shown. */}
      {can("purchases.create") && (
        <Activity mode={workspace === "CREATE" && !isMissing ? "visible" : "hidden"}>
          <OrderZone
            form={newOrder}
            onForm={setNewOrder}
            suppliers={suppliers}
            productChoices={productChoices}
            isSubmitting={submitting.isBusy}
            report={report}
            onSubmit={(send) => submit(send, "purchases.toasts.created")}
          />
        </Activity>
      )}
      <Activity mode={isList ? "visible" : "hidden"}>
        <PurchaseSearch filters={filters} onFilters={setFilters} suppliers={suppliers} isLoading={isLoading} />
      </Activity>
      {isList && (
        <div className="split" hidden={isMissing}>
          <PurchaseList
            isHistory={isHistory}
            purchases={shown}
            isCut={purchases.length >= listedPurchases}
            isLoading={isLoading}
            selectedId={selected?.id}
            onSelect={open}
            actions={actions}
          />
          <PurchasePanel purchase={selected} actions={actions} />
        </div>
      )}
      {workspace === "RECEIVE" && (
        <ReceiptZone
          purchase={selected}
          entries={receiptEntries}
          onEntries={setReceiptEntries}
          isSubmitting={submitting.isBusy}
          report={report}
          onSubmit={(send) => submit(send, "purchases.toasts.received", reloadWhenRefused)}
          onBack={() => leaveReceipt("PENDING")}
          onCancel={() => show("PENDING")}
        />
      )}
      {cancelTarget && (
        <CancelDialog
          purchase={cancelTarget}
          sharedBusy={busy}
          onCancelled={showChanged}
          onRefused={reloadWhenRefused}
          onClose={() => setCancelTarget((now) => (now === cancelTarget ? null : now))}
        />
      )}
    </main>
  );
}
