/*
 * Draws the foot of a paged list: two turning buttons around the page number, with a range or
 * remark on request. It keeps no page itself; a press hands the target to `onPage`, and the new
 * `page` comes back as a prop.
 */
import { useI18n } from "../../contexts/i18n.tsx";
import { useExistingPage } from "../../hooks/use-existing-page.ts";
import { Button } from "../actions/button.tsx";
import { pageRange } from "./page-range.ts";

interface PagerProps {
  page: number;
  pageSize: number;
  total: number;
  onPage: (page: number) => void;
  busy?: boolean;
  /** Adds "1-20 sur 45", for a list whose head tells no count. */
  showsRange?: boolean;
  /** In the place of the range, such as "45 événements". */
  remark?: string;
}

export function Pager({ page, pageSize, total, onPage, busy = false, showsRange = false, remark }: PagerProps) {
  const { t } = useI18n();
  const { from, to, totalPages } = pageRange({ page, pageSize, total });
  useExistingPage(page, totalPages, onPage);
  // A page past the end has no range: page 4 of 45 rows by 20 gives from 61, to 45.
  const range =
    from === 0 || from > to ? t("common.messages.noResults") : t("tables.pagination.range", { from, to, total });
  // The larger of both limits keeps the way back open: on page 5 of 3, previous (4) works and next
  // (6) is off.
  const turn = (label: string, target: number) => (
    <Button
      type="button"
      variant="secondary"
      size="sm"
      disabled={busy || target < 1 || target > Math.max(page, totalPages)}
      onClick={() => onPage(target)}
    >
      {label}
    </Button>
  );
  return (
    <footer className="pager">
      {turn(t("common.actions.previous"), page - 1)}
      <span className="small" aria-live="polite">
        {t("tables.pagination.page", { page, totalPages: Math.max(page, totalPages) })}
        {(showsRange || remark) && <span className="soft"> · {remark ?? range}</span>}
      </span>
      {turn(t("common.actions.next"), page + 1)}
    </footer>
  );
}
