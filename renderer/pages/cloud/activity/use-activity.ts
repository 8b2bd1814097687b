/*
 * Holds the state of the activity views in one place: the chosen view, a filter with its page for
 * each queue and for the log, and the CSV export. The views receive their parts with the setters
 * and keep none of it themselves. It therefore lasts as long as the component that calls
 * `useActivity` stays mounted, even when a single view is not.
 */
import { useState } from "react";
import type {
  exportSources,
  InboxStatus,
  OutboxStatus,
  SyncLogLevel,
} from "../../../../shared/cloud/queue-statuses.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useIsMounted } from "../../../shell/hooks/use-is-mounted.ts";
import { saveCsvFile } from "../../../shell/save-file.ts";
import { service } from "../../../shell/service.ts";
import { type DayRange, givenDays, noDays } from "./day-range-fields.tsx";

type ActivityView = "outbox" | "inbox" | "conflicts" | "logs" | "export";

/**
 * Pages count from 1, and "ALL" stands for no restriction by status.
 */
export interface QueueFilter<Status> {
  status: Status | "ALL";
  page: number;
}

interface LogFilter extends DayRange {
  level: SyncLogLevel | "ALL";
  search: string;
}

export const emptyLogFilter: LogFilter = { level: "ALL", search: "", ...noDays };

interface ExportFilter extends DayRange {
  source: (typeof exportSources)[number];
  issuesOnly: boolean;
}

export type Activity = ReturnType<typeof useActivity>;

/** What the activity tab remembers while another view or tab is shown. */
export function useActivity() {
  const [view, setView] = useState<ActivityView>("outbox");
  const [outbox, setOutbox] = useState<QueueFilter<OutboxStatus>>({ status: "ALL", page: 1 });
  const [inbox, setInbox] = useState<QueueFilter<InboxStatus>>({ status: "ALL", page: 1 });
  // The form edits this copy; `log` below is the applied one and also carries the page.
  const [editedLog, setEditedLog] = useState(emptyLogFilter);
  const [log, setLog] = useState({ ...emptyLogFilter, page: 1 });
  const csv = useDiagnosticsExport();
  return { view, setView, outbox, setOutbox, inbox, setInbox, editedLog, setEditedLog, log, setLog, csv };
}

/**
 * Keeps its own failure, so an export error shows up in the export form.
 */
function useDiagnosticsExport() {
  const token = useToken();
  const isMounted = useIsMounted();
  const failure = useFailure();
  const exporting = useAction(failure);
  const [filter, setFilter] = useState<ExportFilter>({ source: "ALL", issuesOnly: false, ...noDays });
  const [rowCount, setRowCount] = useState<number | null>(null);

  const run = () =>
    exporting.run(async () => {
      // Clears the previous count first, so an old success notice isn't shown beside a new run or
      // its error.
      setRowCount(null);
      // `givenDays` comes last so that empty dates are replaced by undefined.
      const file = await service.cloudApi.exportAuditCsv({ token, ...filter, ...givenDays(filter) });
      // If the component is gone by the time the answer arrives, no file is saved.
      if (!isMounted()) return;
      await saveCsvFile(file.fileName, file.content);
      // Set after the save, so a save that fails leaves the count at null.
      setRowCount(file.rowCount);
    });
  return { filter, setFilter, run, isBusy: exporting.isBusy, error: failure.text, rowCount };
}
