/*
 * Defines how the fields of an audit entry are titled and shown, once for several views. Each view
 * calls auditColumns with its translate function and picks the columns it needs by name.
 */
import type { Translate } from "../../../shared/translations/index.ts";
import { dateTime } from "../../shell/format.ts";
import type { Column } from "../../shell/kit/index.ts";
import { type AuditLogItem, entityText, resultText } from "./audit-entry.ts";

/** What the audit viewer, its detail and the security log show of an entry. */
export const auditColumns = (t: Translate) =>
  ({
    date: { key: "date", header: t("tables.columns.date"), render: ({ createdAt }) => dateTime(createdAt) },
    action: { key: "action", header: t("tables.columns.actions"), render: ({ action }) => action },
    entity: {
      key: "entity",
      header: t("tables.columns.entity"),
      kind: "name",
      // The text may be cut to the column's width, so the title repeats it in full.
      render: (entry) => (
        <div className="cut" title={entityText(entry)}>
          {entityText(entry)}
        </div>
      ),
    },
    result: { key: "result", header: t("tables.columns.result"), render: (entry) => resultText(entry, t) },
    user: {
      key: "user",
      header: t("tables.columns.user"),
      maxWidthPx: 200,
      // An entry without a user name is shown as made by the system.
      render: ({ userName }) => userName ?? t("audit.system"),
    },
  }) satisfies Record<string, Column<AuditLogItem>>;
