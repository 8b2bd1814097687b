import { FileText, Inbox } from "lucide-react";
import { type ComponentType, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import type { Latest } from "../../../shell/hooks/use-latest.ts";
import { Button, type Column, DataTable, EmptyState, ErrorLine, Pager, Section } from "../../../shell/kit/index.ts";
import styles from "./activity.module.css";

export const activityPageSize = 25;

export interface DetailsProps<Row> {
  row: Row;
  onClose: () => void;
}

interface ActivityTableProps<Row> {
  answer: Omit<Latest<{ items: readonly Row[]; total: number; page: number }>, "setData" | "patchData">;
  columns: readonly Column<Row>[];
  /** The dialog of a row, and the header of the column with its buttons. */
  details: { header: string; Dialog: ComponentType<DetailsProps<Row>> };
  /** The last column. */
  actions?: Column<Row>;
  texts: { loading: string; emptyTitle: string; emptyDescription: string };
  /** The page that was asked for. */
  page: number;
  onPage: (page: number) => void;
}

/** One page of the outbox, the inbox or the log. */
export function ActivityTable<Row extends { id: string }>({
  answer,
  columns,
  details: { header, Dialog },
  actions,
  texts,
  page,
  onPage,
}: ActivityTableProps<Row>) {
  const { t } = useI18n();
  // After a failure the old rows would pass for those of the chosen filter.
  const loaded = answer.error ? null : answer.data;
  // Without an answer, the wanted page passes for the last one.
  const paging = { page, pageSize: activityPageSize, total: page * activityPageSize, ...loaded };
  // The dialog stays open when its row leaves the page, as the log's do with each new entry.
  const [opened, setOpened] = useState<Row | null>(null);
  const details: Column<Row> = {
    key: "details",
    header,
    render: (row) => (
      <Button variant="ghost" size="sm" icon={FileText} aria-haspopup="dialog" onClick={() => setOpened(row)}>
        {t("apiCloud.activity.details")}
      </Button>
    ),
  };
  const allColumns = [...columns, details, ...(actions ? [actions] : [])];
  return (
    <>
      {Boolean(answer.error) && (
        <Section>
          <ErrorLine slim onRetry={answer.reload}>
            {errorMessage(answer.error)}
          </ErrorLine>
        </Section>
      )}
      {loaded?.items.length === 0 ? (
        <EmptyState icon={Inbox} title={texts.emptyTitle}>
          {texts.emptyDescription}
        </EmptyState>
      ) : (
        !answer.error && (
          <DataTable columns={allColumns} rows={loaded?.items ?? []} getRowKey={({ id }) => id} empty={texts.loading} />
        )
      )}
      <Pager
        {...paging}
        remark={loaded ? t("apiCloud.activity.total", { count: loaded.total }) : undefined}
        busy={answer.isLoading}
        onPage={onPage}
      />
      {opened && (
        <Dialog row={loaded?.items.find(({ id }) => id === opened.id) ?? opened} onClose={() => setOpened(null)} />
      )}
    </>
  );
}

/** The beginning of a message; the row's details have all of it. */
export function MessageCell({ children }: { children: string | null }) {
  return <span className={styles.message}>{children ?? "—"}</span>;
}
