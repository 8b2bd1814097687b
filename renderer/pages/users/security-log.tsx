/*
 * Shows the audit rows it is given as a table, with four columns borrowed from the audit page.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, DataTable } from "../../shell/kit/index.ts";
import { auditColumns } from "../audit/audit-columns.tsx";
import type { AuditLogItem } from "../audit/audit-entry.ts";

export function SecurityLog({ auditRows }: { auditRows: readonly AuditLogItem[] }) {
  const { t } = useI18n();
  // The entity column gets its other header on a copy, which leaves the definition from the audit
  // page as it was.
  const { date, action, entity, user } = auditColumns(t);
  return (
    <Card flush className="fills" heading={t("users.audit.title")}>
      <DataTable
        label={t("users.audit.title")}
        columns={[date, action, { ...entity, header: t("tables.columns.target") }, user]}
        rows={auditRows}
        empty={t("tables.empty.noSecurityEvents")}
        getRowKey={({ id }) => id}
      />
    </Card>
  );
}
