/*
 * Shows cash operations and drawer openings in two tabs under one shared search. The applied
 * filters and the page of each tab form one state object, and a change to it loads both lists
 * together through `loadLists`. The search form, the pager and the refresh button all lead to that
 * one load. A chosen row opens a detail, and cancelling an operation there reloads the lists.
 */
import { useRef, useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessageIfAny } from "../../../shell/errors.ts";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { ErrorLine, PageHead, RefreshButton, Tabs } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CashDrawerEventView, CashOperationView } from "../records.ts";
import { DrawerDetail, OperationDetail } from "./control-details.tsx";
import { type ControlTab, initialFilters, listPayloads } from "./control-filters.ts";
import { ControlSearch } from "./control-search.tsx";
import { ControlSummary } from "./control-summary.tsx";
import { DrawerCard, OperationsCard } from "./control-tables.tsx";

/**
 * New filters put both tabs back on these pages, because an old page number may lie beyond the end
 * of the new result.
 */
const firstPages = { OPERATIONS: 1, DRAWER: 1 };

/** Both lists come together or not at all, so that the figures above them belong to one search. */
async function loadLists(token: string, payloads: ReturnType<typeof listPayloads>) {
  // The requests run side by side, and `Promise.all` rejects as soon as one of them fails, so half
  // a result is never returned.
  const [operations, drawer] = await Promise.all([
    service.cashOperations.list({ token, ...payloads.operations }),
    service.cashDrawer.list({ token, ...payloads.drawer }),
  ]);
  return { operations, drawer };
}

export function CashControlPage() {
  const { t } = useI18n();
  const token = useToken();
  const notify = useToast();
  // Held by the page, because the detail is keyed by operation id and would lose the state when
  // another operation is opened.
  const cancelling = useBusy();
  const listArea = useRef<HTMLDivElement>(null);
  const [tab, setTab] = useState<ControlTab>("OPERATIONS");
  // Filters and pages change in one step, so no request can pair new filters with an old page. The
  // initial value is a function, so `initialFilters` runs for the first render rather than for
  // each one.
  const [applied, setApplied] = useState(() => ({ filters: initialFilters(), pages: firstPages }));
  // Keeps the row as it was when chosen. The detail prefers the row with the same id from the
  // latest list, and falls back to this one when the list no longer has it, for example after a
  // page turn.
  const [operation, setOperation] = useState<CashOperationView | null>(null);
  const [opening, setOpening] = useState<CashDrawerEventView | null>(null);

  const lists = useLatest(() => loadLists(token, listPayloads(applied.filters, applied.pages)), [token, applied]);
  const { operations, drawer } = lists.data ?? {};
  const { isLoading } = lists;

  // Moves just the open tab: from page 1 on both, going to page 3 under DRAWER gives OPERATIONS 1
  // and DRAWER 3. Both lists are still requested again. The view then scrolls to the top of the
  // list, since the pager may have been used from further down.
  function turnPage(page: number) {
    setApplied((now) => ({ ...now, pages: { ...now.pages, [tab]: page } }));
    listArea.current?.scrollIntoView({ block: "start" });
  }
  // The toast depends on what `reload` returns, so a refresh without a result isn't announced as
  // done.
  async function refresh() {
    if (await lists.reload()) notify(t("cashControl.toasts.refreshed"), "good");
  }

  // Shared by both cards. The date preset is the applied one, so it matches the rows shown and not
  // a choice still being made in the search form.
  const paging = { isLoading, onPage: turnPage, datePreset: applied.filters.datePreset };
  return (
    <main className="page">
      <PageHead title={t("cashControl.page.title")} description={t("cashControl.page.description")}>
        <RefreshButton loading={isLoading} onClick={refresh} />
      </PageHead>
      <ControlSearch
        tab={tab}
        operations={operations?.items ?? []}
        openings={drawer?.items ?? []}
        isLoading={isLoading}
        onApply={(filters) => setApplied({ filters, pages: firstPages })}
      />
      <ErrorLine onRetry={lists.reload}>{errorMessageIfAny(lists.error)}</ErrorLine>
      {!lists.isMissing && <ControlSummary operations={operations?.summary} drawer={drawer?.summary} />}
      <div ref={listArea} className="stack" hidden={lists.isMissing}>
        <Tabs
          label={t("cashControl.page.title")}
          choices={[
            { value: "OPERATIONS", label: t("cashControl.filters.operationsTab") },
            { value: "DRAWER", label: t("cashControl.filters.drawerTab") },
          ]}
          value={tab}
          onValue={setTab}
        />
        {tab === "OPERATIONS" ? (
          <OperationsCard {...paging} list={operations} selectedId={operation?.id} onSelect={setOperation} />
        ) : (
          <DrawerCard {...paging} list={drawer} selectedId={opening?.id} onSelect={setOpening} />
        )}
      </div>
      {operation && (
        <OperationDetail
          key={operation.id}
          // Another till may have cancelled it since.
          operation={operations?.items.find(({ id }) => id === operation.id) ?? operation}
          busy={cancelling}
          onClose={() => setOperation(null)}
          onCancelled={lists.reload}
        />
      )}
      {opening && <DrawerDetail opening={opening} onClose={() => setOpening(null)} />}
    </main>
  );
}
