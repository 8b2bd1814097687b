import { Inbox } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { useExistingPage } from "../../../shell/hooks/use-existing-page.ts";
import type { Latest } from "../../../shell/hooks/use-latest.ts";
import { type Column, DataTable, EmptyState, ErrorLine, Pager, pageRange, Section } from "../../../shell/kit/index.ts";
import styles from "./activity.module.css";

export const activityPageSize = 25;

interface ActivityTableProps<Row> {
  answer: Omit<Latest<{ items: readonly Row[]; total: number; page: number }>, "setData" | "patchData">;
  columns: readonly Column<Row>[];
  texts: { loading: string; emptyTitle: string; emptyDescription: string };
  /** The page that was asked for. */
  page: number;
  onPage: (page: number) => void;
}

/** One page of the outbox, the inbox or the log. */
export function ActivityTable<Row extends { id: string }>({
  answer,
  columns,
  texts,
  page,
  onPage,
}: ActivityTableProps<Row>) {
  const { t } = useI18n();
  // After a failure the old rows would pass for those of the chosen filter.
  const loaded = answer.error ? null : answer.data;
  const paging = { page: loaded?.page ?? page, pageSize: activityPageSize, total: loaded?.total ?? 0 };
  useExistingPage(page, loaded ? pageRange(paging).totalPages : undefined, onPage);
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
          <DataTable columns={columns} rows={loaded?.items ?? []} getRowKey={({ id }) => id} empty={texts.loading} />
        )
      )}
      <Pager
        {...paging}
        remark={loaded ? t("apiCloud.activity.total", { count: loaded.total }) : undefined}
        busy={answer.isLoading}
        onPage={onPage}
      />
    </>
  );
}

/** The beginning of a message; the row's details have all of it. */
export function MessageCell({ children }: { children: string | null }) {
  return <span className={styles.message}>{children ?? "—"}</span>;
}
