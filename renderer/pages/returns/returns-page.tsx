/*
 * Shows the return history beside one of two cards: the details of a selected return, or the flow
 * in which a new return is made. The address and `selectedId` together decide which card is up,
 * and an effect carries changes of the address over into that state and into the flow. The search
 * field shares its text with the flow, so typing, scanning and arriving with a sale in the address
 * all end in `flow.lookUp`. Steps that would drop a return in progress go through `leave` first. A
 * created or cancelled return makes the history load again.
 */
import { Plus, ScanBarcode } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useLocation, useMatch } from "react-router";
import { findByCode } from "../../../shared/catalog/codes.ts";
import { missingForReturn } from "../../../shared/returns/return-permissions.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useGoTo } from "../../shell/hooks/use-go-to.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { usePagedList } from "../../shell/hooks/use-paged-list.ts";
import { Button, FiltersButton, PageHead, SearchField, submitOnly } from "../../shell/kit/index.ts";
import { useReceiptPrinting } from "../../shell/receipts.tsx";
import { useStrayScan } from "../../shell/scanner/use-stray-scan.ts";
import { service } from "../../shell/service.ts";
import { emitWindowEvent, strayScanEvent } from "../../shell/window-events.ts";
import { codesOf } from "../catalog/products/product-of-code.ts";
import { CancelReturnDialog } from "./cancel-return-dialog.tsx";
import { FlowCard } from "./flow/flow-card.tsx";
import { useReturnFlow } from "./flow/use-return-flow.ts";
import type { ReturnHeading } from "./records.ts";
import type { ReturnActions } from "./return-actions.tsx";
import { ReturnDetailCard } from "./return-detail-card.tsx";
import { activeFilterCount, emptyFilters, listRequest, ReturnFilterForm } from "./return-filters.tsx";
import { ReturnHistory } from "./return-history.tsx";

/** The page of both /returns and /returns/new: the history, beside the return that is selected or being made. */
export function ReturnsPage() {
  const { t } = useI18n();
  const token = useToken();
  // One missing permission is enough to disable the search field and its button; the history
  // beside them does not depend on this value.
  const isForbidden = missingForReturn(useAuth().can).length > 0;
  const goTo = useGoTo();
  const isNewRoute = useMatch("/returns/new") !== null;
  const { search } = useLocation();
  const invoiceField = useRef<HTMLInputElement>(null);
  const [areFiltersOpen, setFiltersOpen] = useState(false);
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // The return whose cancel dialog is open, or null while there is none. After a cancellation both
  // the list and the detail reload, because they are separate requests that each hold their own
  // data.
  const [cancelled, setCancelled] = useState<ReturnHeading | null>(null);

  // On /returns/new nothing counts as selected, even while `selectedId` still holds an id, so the
  // flow card is what shows there.
  const shownId = isNewRoute ? null : selectedId;
  const detail = useLatest(
    shownId ? () => service.returns.getReturnById({ token, id: shownId }) : null,
    [token, shownId],
    { forgets: true },
  );
  // Starts with the empty filters. The filter form applies new ones through `list.search`, and
  // `list.shown` gives the count on the filters button.
  const list = usePagedList(emptyFilters, (wanted) => service.returns.listReturns({ token, ...listRequest(wanted) }));
  const flow = useReturnFlow({ onCreated: () => void list.search(), onShown: setSelectedId });
  const { saleSearch } = flow;
  const leave = useLeaveGuard(flow.isPending, unsavedChangesQuestion(t), "/returns");

  // Only a change of the address counts: another sale that is looked up by hand must not bring back the one it names.
  const followAddress = useEffectEvent((isNew: boolean, address: URLSearchParams) => {
    // For /returns/new?sale=A-1&id=7 this reads "A-1" and null, and the flow is asked for "A-1"
    // with the id "7". For /returns?return=9 only the selection changes, to "9".
    const [reference, returnId] = [address.get("sale"), address.get("return")];
    // A plain /returns matches neither branch, so the current selection stays.
    if (isNew) setSelectedId(null);
    else if (returnId) setSelectedId(returnId);
    // The comparison with the sale already in the flow avoids looking it up a second time, which
    // would happen when the address changes but still names the same sale.
    if (isNew && reference && reference !== flow.sale?.saleNumber)
      flow.lookUp(reference, address.get("id") ?? undefined);
  });
  useEffect(() => followAddress(isNewRoute, new URLSearchParams(search)), [isNewRoute, search]);

  /** The sale whose articles are being chosen. */
  const openSale = shownId || flow.created ? null : flow.sale;

  // Runs for typed and scanned references alike. Both callers wrap it in `leave`, so by the time
  // it runs a return in progress may be given up.
  function findSale(reference: string) {
    // The next scan replaces the text instead of adding to it.
    invoiceField.current?.select();
    // The flow is what answers, so it takes the place of an open return.
    if (shownId) showFlow();
    flow.lookUp(reference);
  }
  // With a sale open, the text may be the code of one of its articles or the reference of another
  // sale. It is compared with the codes of the articles first; only when none matches does it
  // count as a reference. Without an open sale it is a reference straight away.
  function submitSearch() {
    const { text } = saleSearch;
    if (!openSale || findByCode(openSale.items, text, codesOf).found.length === 0) return leave(() => findSale(text));
    // An article was scanned here, and not a receipt.
    saleSearch.setText(openSale.saleNumber);
    // Hands the code on as if it had been scanned outside a field, so that the articles step
    // handles it. The field got the sale number back just before, as it names the sale and not the
    // article.
    emitWindowEvent(strayScanEvent, text);
  }
  // Beside the articles, `ItemsStep` takes what is scanned.
  useStrayScan((code) => leave(() => findSale(code)), !openSale);

  // Goes to the address without a `sale` parameter, so the effect above clears the selection and
  // starts no look-up of its own.
  function showFlow() {
    setSelectedId(null);
    goTo("/returns/new");
  }

  const actions: ReturnActions = {
    printing: useReceiptPrinting(),
    onOpen(returnId) {
      // Choosing the shown return again leaves the id unchanged, and the detail would not load
      // anew by itself; hence the explicit reload.
      if (returnId === shownId) void detail.reload();
      setSelectedId(returnId);
      goTo(`/returns?return=${encodeURIComponent(returnId)}`);
    },
    onCancel: setCancelled,
    onNew: () =>
      leave(() => {
        // The flow is emptied before it is shown, so the former sale does not reappear in it. The
        // focus comes last, ready for the next receipt.
        flow.reset();
        showFlow();
        invoiceField.current?.focus();
      }),
  };

  return (
    <main className="page fixed">
      <PageHead title={t("returns.page.title")} description={t("returns.page.description")}>
        <Button variant="secondary" icon={Plus} onClick={actions.onNew}>
          {t("returns.actions.new")}
        </Button>
      </PageHead>
      <form className="row" onSubmit={submitOnly(submitSearch)}>
        <SearchField
          ref={invoiceField}
          icon={ScanBarcode}
          keyboard="code"
          waitsForScan={!isNewRoute}
          label={t("returns.search.placeholder")}
          autoFocus={!new URLSearchParams(search).has("sale")}
          disabled={isForbidden}
          value={saleSearch.text}
          onValue={saleSearch.setText}
        />
        <Button variant="secondary" disabled={isForbidden || saleSearch.isSearching}>
          {t(saleSearch.isSearching ? "returns.search.loading" : "returns.search.action")}
        </Button>
        <FiltersButton count={activeFilterCount(list.shown)} isOpen={areFiltersOpen} onOpen={setFiltersOpen}>
          {t("returns.filters.title")}
        </FiltersButton>
      </form>
      <ReturnFilterForm hidden={!areFiltersOpen} onApply={list.search} />
      <div className="split work">
        <ReturnHistory list={list} selectedId={shownId} actions={actions} />
        {shownId ? (
          <ReturnDetailCard detail={detail} actions={actions} />
        ) : (
          <FlowCard flow={flow} isFromTill={new URLSearchParams(search).get("source") === "pos"} actions={actions} />
        )}
      </div>
      {cancelled && (
        <CancelReturnDialog
          key={cancelled.id}
          cancelled={cancelled}
          onCancelled={() => Promise.all([list.reload(), detail.reload()])}
          onClose={() => setCancelled(null)}
        />
      )}
    </main>
  );
}
