/*
 * Shows the audit log as a page of its own or embedded in another page. `useAuditLog` owns the
 * entries, the applied filters and the requests; this component passes its callbacks to the filter
 * bar, the refresh and export buttons and the pager. Local state holds just the entry whose detail
 * is open. The options of the user filter come from a separate request, or from the loaded entries
 * when that gives nothing.
 */
import { Download } from "lucide-react";
import { useState } from "react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { Button, Card, DataTable, ErrorLine, PageHead, RefreshButton } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { auditColumns } from "./audit-columns.tsx";
import { AuditDetail } from "./audit-detail.tsx";
import type { AuditLogItem } from "./audit-entry.ts";
import { AuditFilterBar } from "./audit-filter-bar.tsx";
import { userOptions } from "./audit-filters.ts";
import { useAuditLog } from "./use-audit-log.ts";

export function AuditPage() {
  // A new token changes the key, so React mounts the content afresh and the entries, filters and
  // open detail of the earlier session are dropped.
  return (
    <main className="page fixed">
      <AuditModuleContent key={useToken()} />
    </main>
  );
}

interface AuditModuleContentProps {
  /** Inside another page: it has no head, and its actions stand over the table. */
  embedded?: boolean;
  /** Changes when the page around it is refreshed. */
  refreshKey?: number;
}

/**
 * `refreshKey` goes straight to `useAuditLog`, whose effect reloads the first page with the
 * filters applied last.
 */
export function AuditModuleContent({ embedded = false, refreshKey = 0 }: AuditModuleContentProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const audit = useAuditLog(refreshKey);
  // Without the "users.read" permission there is no request at all. As long as `users.data` is
  // missing, `userOptions` receives an empty list and takes its names from the loaded entries.
  const users = useLatest(can("users.read") ? () => service.users.list({ token }) : null, [token]);
  // The entry itself is kept rather than its id, so the detail stays open when a reload no longer
  // lists that entry.
  const [selected, setSelected] = useState<AuditLogItem | null>(null);
  const { log, isLoading } = audit;
  const entries = log?.items ?? [];

  const look = { variant: "secondary", size: embedded ? "sm" : "md" } as const;
  // Built once and placed in one of two spots: the page head, or the card's heading row when
  // embedded.
  const actions = (
    <>
      <RefreshButton {...look} loading={isLoading} onClick={audit.refresh} />
      <Button
        {...look}
        icon={Download}
        loading={audit.isExporting}
        disabled={!can("logs.export")}
        onClick={audit.exportCsv}
      >
        {t("audit.actions.exportCsv")}
      </Button>
    </>
  );
  // With 100 of 250 matching entries loaded the heading starts with "100 / 250", and before the
  // first reply with 0. The card is hidden when there is neither a log nor a request under way, as
  // after a failed first load, which leaves the error line and the filters.
  return (
    <>
      {!embedded && (
        <PageHead eyebrow={t("audit.page.eyebrow")} title={t("nav.items.audit")}>
          {actions}
        </PageHead>
      )}
      <ErrorLine>{audit.error}</ErrorLine>
      <AuditFilterBar users={userOptions(users.data ?? [], entries)} isLoading={isLoading} onApply={audit.apply} />
      <Card
        flush
        className="fills"
        hidden={!log && !isLoading}
        heading={`${log ? `${entries.length} / ${log.total}` : 0} ${t("audit.rows")}`}
        actions={embedded && actions}
      >
        <DataTable
          label={t("nav.items.audit")}
          columns={Object.values(auditColumns(t))}
          rows={entries}
          empty={t(isLoading ? "audit.loading" : "tables.empty.noAudit")}
          shown={JSON.stringify(log?.filters)}
          getRowKey={({ id }) => id}
          selectedRowKey={selected?.id}
          onRowClick={setSelected}
        />
        <footer className="pager">
          <span className="small">
            {t("tables.pagination.page", { page: log?.page ?? 1, totalPages: log?.totalPages ?? 1 })}
          </span>
          <Button variant="secondary" size="sm" loading={isLoading} disabled={!log?.hasMore} onClick={audit.loadMore}>
            {t("audit.actions.loadMore")}
          </Button>
        </footer>
      </Card>
      {selected && <AuditDetail entry={selected} onClose={() => setSelected(null)} />}
    </>
  );
}
