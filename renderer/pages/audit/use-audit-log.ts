import { useEffect, useState } from "react";
import { askAfterUnlock } from "../../shell/after-unlock.ts";
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessage, TranslatedError } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { saveCsvFile } from "../../shell/save-file.ts";
import { type ReplyOf, service } from "../../shell/service.ts";
import { type AuditFilterForm, emptyFilters, toAuditFilters } from "./audit-filters.ts";

const pageSize = 100;

/** The last reply, with the entries of all pages so far and the filters that found them. */
type LoadedLog = ReplyOf<"audit:list"> & { filters: AuditFilterForm };

/** Loads the newest entries at once, and again whenever `refreshKey` changes. */
export function useAuditLog(refreshKey: number) {
  const { t } = useI18n();
  const token = useToken();
  const failure = useFailure();
  const loading = useAction(failure);
  const exporting = useAction(failure);
  const [applied, setApplied] = useState(emptyFilters);
  const [log, setLog] = useState<LoadedLog | null>(null);

  const load = (filters: AuditFilterForm, page = 1, earlier: LoadedLog["items"] = []) =>
    loading.run(async () => {
      const request = { token, ...toAuditFilters(filters), page, pageSize };
      const reply = await askAfterUnlock(() => service.audit.list(request));
      // Entries written since the previous page push some of its rows into this one.
      const shownIds = new Set(earlier.map(({ id }) => id));
      setLog({ ...reply, filters, items: [...earlier, ...reply.items.filter(({ id }) => !shownIds.has(id))] });
    });
  const refresh = () => void load(applied);
  // biome-ignore lint/correctness/useExhaustiveDependencies: applying other filters loads by itself
  useEffect(refresh, [refreshKey]);

  return {
    log,
    error: failure.text,
    isLoading: loading.isBusy,
    isExporting: exporting.isBusy,
    refresh,
    apply(filters: AuditFilterForm) {
      setApplied(filters);
      void load(filters);
    },
    loadMore: () => log && load(log.filters, log.page + 1, log.items),
    exportCsv: () =>
      exporting.run(
        async () => {
          const wanted = { token, ...toAuditFilters(applied) };
          // Counted first, because the export adds an entry of its own.
          const { total } = await service.audit.list({ ...wanted, pageSize: 1 });
          const { fileName, content, rowCount } = await service.audit.exportCsv(wanted);
          await saveCsvFile(fileName, content);
          if (rowCount < total) throw new TranslatedError(t("common.messages.exportCut", { count: rowCount }));
        },
        // The user may have left the page.
        { failed: errorMessage },
      ),
  };
}
