import { CircleCheck, TriangleAlert } from "lucide-react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { dateTime } from "../../../shell/format.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { ask, Button, type Column, DataTable, EmptyState, Panel } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import styles from "../cloud.module.css";
import type { ConsoleRecords } from "../console/use-console-records.ts";
import type { SyncConflict } from "../records.ts";
import { conflictReasonText, conflictSubject, differenceLines } from "./conflict-explanation.ts";

const decisions = {
  KEEP_LOCAL: { label: "apiCloud.conflicts.keepLocal", question: "apiCloud.conflicts.confirmKeepLocal" },
  USE_REMOTE: { label: "apiCloud.conflicts.useRemote", question: "apiCloud.conflicts.confirmUseRemote" },
} as const;

export function ConflictsView({ records }: { records: ConsoleRecords }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const resolving = useAction(records.failure);
  const open = records.conflicts?.filter(({ status }) => status === "OPEN") ?? [];

  async function resolve(conflictId: string, resolution: keyof typeof decisions) {
    const { label, question } = decisions[resolution];
    if (!(await ask({ title: t(label), text: t(question), tone: "danger" }))) return;
    await resolving.run(
      async () => {
        await service.cloudApi.resolveConflict({ token, conflictId, resolution });
        await records.reload();
      },
      { done: t("apiCloud.conflicts.resolved"), failed: errorMessage },
    );
  }

  const decisionButtons = ({ id }: SyncConflict) => (
    <div className="row">
      {(["KEEP_LOCAL", "USE_REMOTE"] as const).map((resolution) => (
        <Button
          key={resolution}
          variant="secondary"
          size="sm"
          disabled={!can("cloud_api.conflicts.resolve") || resolving.isBusy}
          onClick={() => resolve(id, resolution)}
        >
          {t(decisions[resolution].label)}
        </Button>
      ))}
    </div>
  );
  const columns: Column<SyncConflict>[] = [
    {
      key: "explanation",
      header: t("apiCloud.conflicts.explanation"),
      kind: "name",
      render: (conflict) => <ConflictExplanation conflict={conflict} />,
    },
    { key: "date", header: t("tables.columns.date"), render: ({ detectedAt }) => dateTime(detectedAt) },
    { key: "actions", header: t("tables.columns.actions"), render: decisionButtons },
  ];
  return (
    <Panel flush title={t("apiCloud.conflicts.title")}>
      {open.length === 0 ? (
        <EmptyState icon={CircleCheck} title={t("apiCloud.conflicts.none")}>
          {t("apiCloud.conflicts.noneDescription")}
        </EmptyState>
      ) : (
        <DataTable columns={columns} rows={open} getRowKey={({ id }) => id} />
      )}
    </Panel>
  );
}

function ConflictExplanation({ conflict }: { conflict: SyncConflict }) {
  const { t } = useI18n();
  return (
    <div className={styles.sentences}>
      <b className="row">
        <TriangleAlert className="icon watch" />
        {t(conflictSubject(conflict))}
      </b>
      <p>{conflictReasonText(conflict, t)}</p>
      <Comparison comparison={conflict.comparison} />
      <small className="soft">{t("apiCloud.conflicts.decisionHelp")}</small>
    </div>
  );
}

function Comparison({ comparison }: Pick<SyncConflict, "comparison">) {
  const { t } = useI18n();
  if (!comparison.available) return <p>{t("apiCloud.conflicts.comparisonUnavailable")}</p>;
  if (comparison.differenceCount === 0) return <p>{t("apiCloud.conflicts.sameBusinessData")}</p>;
  return (
    <ul className={styles.bullets}>
      {differenceLines(comparison, t).map((line) => (
        <li key={line}>{line}</li>
      ))}
    </ul>
  );
}
