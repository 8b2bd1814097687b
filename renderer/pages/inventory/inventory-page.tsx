/*
 * Runs the inventory page: it holds the applied search, the filters still being edited, the
 * article in the side panel and the open dialog. The search and the article keys go to
 * useInventory, whose results feed the figures, alerts, journal and panel. The children change
 * nothing themselves but call back into the functions here, which keep the states in step. A
 * searched code selects its article once the matching overview has arrived, and a new address
 * starts the page afresh. The export reads the movements again on its own, page by page.
 */
import { ChartColumn, Download } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useSearchParams } from "react-router";
import { withStockCode } from "../../../shared/catalog/stock-codes.ts";
import { targetKey } from "../../../shared/catalog/stock-target-key.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessage, errorMessageIfAny, TranslatedError } from "../../shell/errors.ts";
import { hasGoneOn } from "../../shell/hands.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { useGoTo } from "../../shell/hooks/use-go-to.ts";
import { Button, ErrorLine, focusField, PageHead, RefreshButton } from "../../shell/kit/index.ts";
import { readEveryPage } from "../../shell/read-every-page.ts";
import { service } from "../../shell/service.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../../shell/window-events.ts";
import { downloadCsv } from "./download-csv.ts";
import { InventoryFigures } from "./inventory-figures.tsx";
import { InventorySearch } from "./inventory-search.tsx";
import { MovementJournal } from "./movement-journal.tsx";
import {
  emptyFilters,
  exportPageSize,
  type MovementFilters,
  type MovementSearch,
  maxExportedMovements,
  movementCsvRows,
  movementPayload,
} from "./movements.ts";
import { StockAlerts } from "./stock-alerts.tsx";
import { type DialogOpening, StockChangeDialog } from "./stock-change-dialog.tsx";
import { writableTarget } from "./stock-targets.ts";
import { TargetPanel } from "./target-panel.tsx";
import { useInventory } from "./use-inventory.ts";

export function InventoryPage() {
  const { t } = useI18n();
  const failure = useFailure();
  const journalCard = useRef<HTMLElement>(null);
  const addressKey = useAddressKey();
  // The address that was last acted on. Comparing it with the current one makes a new address take
  // effect once and not on every render.
  const [openedKey, setOpenedKey] = useState(addressKey);
  const [selectedKey, setSelectedKey] = useState(addressKey);
  // The variant chosen inside the panel, apart from selectedKey, which says what the panel was
  // opened on. Selecting an article empties it.
  const [quickKey, setQuickKey] = useState("");
  /** A search whose article the panel will show. */
  const [soughtCode, setSoughtCode] = useState("");
  /** An article that an alert or another page has opened, until the panel shows it. */
  const [awaitedKey, setAwaitedKey] = useState(addressKey);
  // A counter and not a flag, so that scanning the same article twice in a row still changes it
  // and brings the focus back to the amount.
  const [timesFound, setTimesFound] = useState(0);
  /** Whether the panel's article has been booked, or was counted right, since it was opened. */
  const [isFinished, setFinished] = useState(false);
  const amount = useRef<HTMLInputElement>(null);
  const [draft, setDraft] = useState<MovementFilters>({ ...emptyFilters, targetKey: addressKey });
  // Copies the first draft, so a page opened for one article loads with that filter already
  // applied. Later edits of the draft reach this state only when something calls load.
  const [search, setSearch] = useState<MovementSearch>({ ...draft, query: "", page: 1 });
  // The object also serves as the dialog's identity: onClose clears it only while it is still the
  // current one, so a late close from an earlier dialog leaves a newer one open.
  const [dialog, setDialog] = useState<DialogOpening | null>(null);
  // The panel, the filter and the quick form may each point to a different article, so all three
  // keys are passed; any of them may be empty.
  const inventory = useInventory(search, [selectedKey, draft.targetKey, quickKey]);
  const { overview, journal, targets, target, isLoading } = inventory;

  // Set during rendering, so React renders again before the old article reaches the screen.
  // openedKey must change here, or the condition would hold forever. An address without a product
  // gives an empty key and clears the filters.
  if (addressKey !== openedKey) {
    setOpenedKey(addressKey);
    showOnly({ ...emptyFilters, targetKey: addressKey });
  }

  // Waits for the overview of this very query, as the one at hand may still belong to the search
  // before. Clearing soughtCode keeps the block from running again. Exactly one match is selected;
  // with none, or with two articles sharing a code, the selection is emptied and the user has to
  // choose.
  if (soughtCode && overview?.query === soughtCode) {
    setSoughtCode("");
    const found = withStockCode(targets, soughtCode);
    select(found.length === 1 && found[0] ? found[0].key : "");
    if (found.length === 1) setTimesFound(timesFound + 1);
  }
  // The check for 0 skips the first render, when nothing has been found yet.
  useEffect(() => {
    if (timesFound > 0 && amount.current && !hasGoneOn()) focusField(amount.current);
  }, [timesFound]);
  // Runs when the key or the target changes and does nothing until the two agree. The key is
  // emptied before the other checks, so the attempt is made once: if the field is absent or
  // hasGoneOn() is true, the focus is not taken later.
  useEffect(() => {
    if (!awaitedKey || target?.key !== awaitedKey) return;
    setAwaitedKey("");
    if (!amount.current || hasGoneOn()) return;
    focusField(amount.current);
    // The keys would cover the next alert. They come once a finger touches the field.
    emitWindowEvent(closeTouchKeyboardEvent);
  }, [awaitedKey, target?.key]);

  // Merges into the latest search, so several calls in one event add up. Even load({}) makes a new
  // search object with the same values, which is all that the refresh button passes on.
  function load(change: Partial<MovementSearch>) {
    failure.report(null);
    setSearch((now) => ({ ...now, ...change }));
  }
  // The page comes before the spread and is thus a default: find({ page: 3 }) goes to page 3,
  // while find({ query: "riz" }) starts again at 1.
  function find(change: Partial<MovementSearch>) {
    load({ page: 1, ...change });
    journalCard.current?.scrollIntoView({ block: "start" });
  }
  function seek(query: string) {
    // An alert has put its article among the filters, which may be closed.
    setDraft({ ...draft, targetKey: "" });
    // The type and the dates of the applied search stay in force; edits to them in the draft are
    // not applied by a text search.
    find({ query, targetKey: "" });
    // Nothing is booked on the last article while the next one is looked up.
    if (query) select("");
    // An empty query leaves the selection alone and ends a pending lookup, since the block that
    // selects ignores an empty code.
    setSoughtCode(query);
  }
  // Also cancels an article still awaited, so that a pick made by hand is not followed by a jump
  // of the focus meant for an earlier one.
  function select(key: string) {
    setSelectedKey(key);
    chooseVariant("");
    setAwaitedKey("");
  }
  // Another variant is a new booking, so the finished mark of the last one must not carry over.
  function chooseVariant(key: string) {
    setQuickKey(key);
    setFinished(false);
  }
  function showOnly(filters: MovementFilters) {
    select(filters.targetKey);
    // Must follow select, which empties the awaited key; in the other order the focus would never
    // reach the amount.
    setAwaitedKey(filters.targetKey);
    setDraft(filters);
    // Draft and applied search get the same filters, so no edit is left waiting in the form.
    load({ ...filters, page: 1 });
  }
  function changeDraft(filters: MovementFilters) {
    // The quick form keeps its target when the filter that brought it there is taken away.
    setQuickKey(writableTarget(target, quickKey, targets)?.key ?? "");
    // Comes after the target has been worked out above, since the draft's key is one of those
    // given to useInventory and may bring other targets.
    setDraft(filters);
  }

  // One line serves both kinds of error: a failed action has priority, and the load error shows
  // when there is none.
  const loadError = errorMessageIfAny(inventory.error);
  return (
    <main className="page fixed">
      <PageHead title={t("inventory.page.title")} description={t("inventory.page.description")}>
        <HeadActions search={search} isLoading={isLoading} onRefresh={() => load({})} report={failure.report} />
      </PageHead>
      <InventorySearch
        search={search}
        draft={draft}
        onDraft={changeDraft}
        overview={overview}
        onFind={find}
        onSearch={seek}
      />
      <ErrorLine>{failure.text ?? loadError}</ErrorLine>
      <div className="split">
        <div className="stack">
          <InventoryFigures summary={overview?.summary} />
          {inventory.alerts && (
            <StockAlerts
              rows={inventory.alerts}
              overview={overview}
              onOpen={(key) => showOnly({ ...draft, targetKey: key })}
            />
          )}
          <MovementJournal
            ref={journalCard}
            journal={journal}
            isLoading={isLoading}
            selectedKey={selectedKey}
            onSelect={select}
            onPage={(page) => find({ page })}
          />
        </div>
        <TargetPanel
          amountRef={amount}
          target={target}
          timesFound={timesFound}
          targets={targets}
          movements={journal?.items ?? []}
          variantKey={quickKey}
          onVariant={chooseVariant}
          isFinished={isFinished}
          onFinished={setFinished}
          failure={failure}
          onChanged={() => load({ page: 1 })}
          onDialog={(opening) => {
            // An error from an earlier action would otherwise stay on the page behind the new
            // dialog.
            failure.report(null);
            setDialog(opening);
          }}
        />
      </div>
      {dialog && (
        <StockChangeDialog
          opening={dialog}
          targets={targets}
          onChanged={() => load({ page: 1 })}
          onClose={() => setDialog((now) => (now === dialog ? null : now))}
        />
      )}
    </main>
  );
}

/** The target on which another page has opened this one; empty for none. */
function useAddressKey(): string {
  const [address] = useSearchParams();
  const productId = address.get("productId");
  // A variant without a product is ignored. A missing variantId is passed on as null.
  return productId ? targetKey({ productId, variantId: address.get("variantId") }) : "";
}

/**
 * Reads the movements of a search up to maxExportedMovements and tells whether more exist. It
 * works with its own page size and replaces the page of the search, so the export starts from the
 * beginning whatever page the journal shows.
 */
async function loadMovements(token: string, search: MovementSearch) {
  let isCut = false;
  const readPage = async (page: number) => {
    const payload = movementPayload({ ...search, page }, exportPageSize);
    const found = await service.stock.getMovements({ token, ...payload });
    isCut = found.total > maxExportedMovements;
    // Reporting the capped total makes the reader stop at the limit. One movement over it gives
    // the limit itself as total and isCut true; exactly at the limit nothing is cut.
    return { ...found, total: Math.min(found.total, maxExportedMovements) };
  };
  // The order of the two properties matters: isCut is set while the pages are read, so it has to
  // be evaluated after the await. Written first, it would always be false.
  return { movements: await readEveryPage(readPage, ({ id }) => id), isCut };
}

interface HeadActionsProps {
  /**
   * The applied search: filters edited but not yet applied don't affect the export.
   */
  search: MovementSearch;
  isLoading: boolean;
  onRefresh: () => void;
  report: (error: unknown) => void;
}

/**
 * The valuation and export buttons depend on separate rights, while refresh is offered to
 * everyone.
 */
function HeadActions({ search, isLoading, onRefresh, report }: HeadActionsProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const goTo = useGoTo();
  const exporting = useAction({ report });

  const exportMovements = () =>
    exporting.run(
      async () => {
        const { movements, isCut } = await loadMovements(token, search);
        await downloadCsv("stock-movements", movementCsvRows(movements, t));
        // Thrown after the file has been saved, so the user keeps the shortened file and is told
        // how many movements it holds, in place of the plain success message.
        if (isCut) throw new TranslatedError(t("common.messages.exportCut", { count: movements.length }));
      },
      // It may take half a minute, and the user may have left the page by then.
      { done: t("inventory.toasts.exported"), failed: errorMessage },
    );

  return (
    <>
      {can("products.cost.view") && (
        <Button variant="secondary" icon={ChartColumn} onClick={() => goTo("/inventory/valuation")}>
          {t("inventory.actions.valuation")}
        </Button>
      )}
      <RefreshButton loading={isLoading} onClick={onRefresh} />
      {can("stock.export") && (
        <Button variant="secondary" icon={Download} loading={exporting.isBusy} onClick={exportMovements}>
          {t("common.actions.export")}
        </Button>
      )}
    </>
  );
}
