/*
 * Reads the settings, the sync status, the conflicts and a log entry as one set, and shares it
 * with one error line among the tabs. The four reads run together, and if one fails the whole read
 * fails. After an operation, callers use reload to read the set again, or setSettings to put saved
 * settings into it without a read.
 */
import { useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { service } from "../../../shell/service.ts";
import type { CloudSettings } from "../records.ts";

export type ConsoleRecords = ReturnType<typeof useConsoleRecords>;

/** What every tab of the console shows, and the console's one error line. */
export function useConsoleRecords() {
  const token = useToken();
  const records = useLatest(() => readRecords(token), [token], { followsWrites: true });
  const failure = useFailure(records.error);
  const [refreshCount, setRefreshCount] = useState(0);

  // The old error is cleared before the read; cleared afterwards, it would take the error of the
  // new read with it.
  async function reload() {
    failure.report(null);
    setRefreshCount((count) => count + 1);
    await records.reload();
  }
  // Before the first read there is no data, and spreading undefined adds no members, so settings
  // and status are undefined until then.
  return {
    ...records.data,
    isLoading: records.isLoading,
    failure,
    /** Grows with every reload, which the visible list of events follows. */
    refreshCount,
    reload,
    setSettings: (settings: CloudSettings) => records.patchData((data) => ({ ...data, settings })),
  };
}

/**
 * A page of one entry is enough for the last log, which is undefined when the log is empty.
 */
async function readRecords(token: string) {
  const [settings, status, conflicts, log] = await Promise.all([
    service.cloudApi.getSettings({ token }),
    service.cloudApi.getStatus({ token }),
    service.cloudApi.listConflicts({ token }),
    service.cloudApi.listLogs({ token, page: 1, pageSize: 1, level: "ALL" }),
  ]);
  return { settings, status, conflicts: conflicts.items, lastLog: log.items[0] };
}
