/*
 * Runs the suppliers page: it loads the list, the counts and the opened supplier, and hands them
 * to the search, table, panel and dialog. Choosing a row sets just an id, and the record for the
 * panel is then looked up in the list or the detail load. After a save or a status change, refresh
 * reloads all three so that rows, counts and panel agree.
 */
import { Plus } from "lucide-react";
import { useRef, useState } from "react";
import { withWholeName } from "../../../shared/searchable.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessageIfAny, isForbidden } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { useOpenRecord } from "../../shell/hooks/use-open-record.ts";
import { usePagedList } from "../../shell/hooks/use-paged-list.ts";
import {
  ask,
  Badge,
  Button,
  Card,
  ErrorLine,
  NotAllowed,
  PageHead,
  Pager,
  type Question,
  RefreshButton,
} from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import type { SupplierDetail } from "../catalog/records.ts";
import { SupplierDialog } from "./supplier-dialog.tsx";
import { SupplierPanel } from "./supplier-panel.tsx";
import { everySupplier, SupplierFigures, SupplierSearch } from "./supplier-search.tsx";
import { SupplierTable } from "./supplier-table.tsx";

export function SuppliersPage() {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const failure = useFailure();
  const toggling = useAction(failure);
  // Null while the card is not drawn, as in the view for a forbidden list, hence the optional call
  // when scrolling.
  const listCard = useRef<HTMLElement>(null);
  /** Holds no supplier while a new one is being created. */
  const [dialog, setDialog] = useState<{ supplier: SupplierDetail | null } | null>(null);

  // Depends on the token alone, so searching and paging leave the counts as they are; refresh
  // reloads them.
  const stats = useLatest(() => service.suppliers.stats({ token }), [token]);
  // An empty search is sent as undefined, not as "". The other filters go out unchanged, status
  // ALL included.
  const list = usePagedList(
    everySupplier,
    ({ search, ...others }) => service.suppliers.list({ token, ...others, search: search || undefined }),
    {
      typingRestMs: 280,
      // An old failure is shown ahead of load errors, so without this it would hide an error of
      // the new search.
      onSearch() {
        failure.report(null);
        listCard.current?.scrollIntoView({ block: "start" });
      },
    },
  );
  const { search, status } = list.filters;
  const named = withWholeName(list.items, search, ({ name }) => name);
  // ALL becomes "", so an unfiltered list gives two empty strings, while "acme" among active
  // suppliers gives "acme" and "ACTIVE".
  const searched = [search, status.replace("ALL", "")];
  // Typed by id alone, so select takes a bare id from a row click as well as a whole supplier
  // after a save.
  const [opened, select] = useOpenRecord<{ id: string }>({ ...list, named }, searched, list.items[0]);
  // The id is a dependency, so opening another supplier loads that one. With nothing opened there
  // is no loader at all.
  const detail = useLatest(opened ? () => service.suppliers.get({ token, id: opened.id }) : null, [token, opened?.id]);
  // A row of the list comes first, so the panel need not wait for the detail load, which serves
  // suppliers outside the current page. Comparing ids keeps out the detail of a supplier opened
  // earlier.
  const selected = [...list.items, detail.data].find((supplier) => supplier?.id === opened?.id);

  // The three reloads start together. toggle awaits this, so its button stays busy until they are
  // through.
  async function refresh() {
    failure.report(null);
    await Promise.all([list.reload(), stats.reload(), detail.reload()]);
  }

  // The wrapping object tells "new supplier" from "no dialog" and gives each opening an identity.
  // Closing compares it, so a late onClose from an earlier opening leaves a newer dialog alone.
  function open(supplier: SupplierDetail | null) {
    failure.report(null);
    setDialog({ supplier });
  }

  // The keys bodyInactive and bodyActive name the state the supplier is going to have, not the
  // present one.
  async function toggle({ id, name, isActive }: SupplierDetail) {
    const question: Question = isActive
      ? {
          title: t("suppliers.confirm.deactivateTitle"),
          text: t("suppliers.confirm.bodyInactive", { name }),
          confirmLabel: t("common.actions.deactivate"),
          tone: "danger",
        }
      : {
          title: t("suppliers.confirm.activateTitle"),
          text: t("suppliers.confirm.bodyActive", { name }),
          confirmLabel: t("suppliers.actions.reactivate"),
        };
    // Asked before the action starts, so declining makes no request and shows no toast.
    if (!(await ask({ ...question, closeLabel: t("suppliers.confirm.closeLabel") }))) return;
    await toggling.run(
      async () => {
        await service.suppliers.setActive({ token, supplierId: id, isActive: !isActive });
        await refresh();
      },
      {
        done: t(isActive ? "suppliers.toasts.deactivated" : "suppliers.toasts.activated"),
        failed: t("suppliers.toasts.statusError"),
      },
    );
  }

  // Stays below the hooks, because React needs the same hooks at each render. An open dialog holds
  // this view back, since switching to it would discard what was typed.
  if (isForbidden(list.error) && !dialog) {
    return (
      <main className="page">
        <PageHead title={t("suppliers.page.title")} />
        <Card>
          <NotAllowed />
        </Card>
      </main>
    );
  }

  const loadError = list.error ?? detail.error ?? stats.error;
  // Counts that could not be loaded read as 0.
  const counts = stats.data ?? (stats.isLoading ? null : { total: 0, active: 0, inactive: 0 });
  // The search box is busy only if the search being loaded is the one already shown. The table's
  // empty text also goes by the shown filters, so it fits the rows and not a search still under
  // way.
  return (
    <main className="page fixed">
      <PageHead title={t("suppliers.page.title")} description={t("suppliers.page.description")}>
        <RefreshButton loading={list.isLoading || stats.isLoading} onClick={refresh} />
        {can("suppliers.create") && (
          <Button icon={Plus} onClick={() => open(null)}>
            {t("suppliers.actions.new")}
          </Button>
        )}
      </PageHead>
      <SupplierSearch
        filters={list.filters}
        applied={list.shown.search}
        counts={counts}
        isLoading={list.isLoading && list.filters.search === list.shown.search}
        onType={(search) => list.type({ search })}
        onSearch={list.search}
      />
      <ErrorLine>{failure.text ?? errorMessageIfAny(loadError)}</ErrorLine>
      <div className="split" hidden={list.isMissing}>
        <div className="stack">
          <SupplierFigures counts={counts} />
          <Card
            ref={listCard}
            flush
            eyebrow={t("suppliers.list.eyebrow")}
            heading={t("suppliers.list.title")}
            description={t("suppliers.list.description")}
            actions={
              <Badge>
                {list.isFirstLoad ? t("suppliers.list.loadingShort") : t("suppliers.list.count", { count: list.total })}
              </Badge>
            }
          >
            <SupplierTable
              suppliers={list.items}
              isFirstLoad={list.isFirstLoad}
              isFiltered={list.shown.search !== "" || list.shown.status !== "ALL"}
              selectedId={opened?.id}
              onSelect={(id) => select({ id })}
            />
            <Pager {...list.pager} />
          </Card>
        </div>
        <SupplierPanel supplier={selected ?? null} isToggling={toggling.isBusy} onEdit={open} onToggle={toggle} />
      </div>
      {dialog && (
        <SupplierDialog
          supplier={dialog.supplier}
          onClose={() => setDialog((now) => (now === dialog ? null : now))}
          onSaved={(supplier) => {
            // Opens the saved supplier even if it is not on the current page of the list; the
            // detail load then supplies it.
            select(supplier);
            // Not awaited, so the dialog closes without waiting for the reloads.
            void refresh();
          }}
        />
      )}
    </main>
  );
}
