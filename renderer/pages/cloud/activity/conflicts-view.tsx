/*
 * Lists the sync conflicts that are still open and lets an operator settle them one at a time. The
 * rows come from the shared console records, and each one is put into words before its buttons are
 * drawn. An ordinary conflict offers two choices, each confirmed in a dialog that shows the values
 * at stake, while a double return offers a single button that acts at once. Either way the choice
 * goes to the cloud service, and the records are reloaded afterwards so that the table follows the
 * new state.
 */
import { CircleCheck, TriangleAlert } from "lucide-react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { dateTime } from "../../../shell/format.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { ask, Button, type Column, DataTable, EmptyState, Panel } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import styles from "../cloud.module.css";
import type { ConsoleRecords } from "../console/use-console-records.ts";
import type { SyncConflict } from "../records.ts";
import { conflictReason, conflictSubject, differenceLines, valueLines } from "./conflict-explanation.ts";

/**
 * The keys are the very resolution values sent to the service, so renaming one changes the
 * request. The texts are translation keys for the button, which also titles the dialog, and for
 * its question.
 */
const decisions = {
  KEEP_LOCAL: { label: "apiCloud.conflicts.keepLocal", question: "apiCloud.conflicts.confirmKeepLocal" },
  USE_REMOTE: { label: "apiCloud.conflicts.useRemote", question: "apiCloud.conflicts.confirmUseRemote" },
} as const;

export function ConflictsView({ records }: { records: ConsoleRecords }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const currency = useCurrency();
  // One action serves the whole table: while any resolution runs, `look` disables the buttons of
  // every row.
  const resolving = useAction(records.failure);
  // Missing records give an empty list here, but the component returns null in that case, so "no
  // conflicts" isn't shown before there is an answer.
  const open = records.conflicts?.filter(({ status }) => status === "OPEN") ?? [];

  const send = (conflictId: string, resolution: keyof typeof decisions) =>
    resolving.run(
      async () => {
        await service.cloudApi.resolveConflict({ token, conflictId, resolution });
        // Reached only once the service has accepted the resolution. If that call rejects, the
        // reload is skipped and the error passes to `resolving.run`.
        await records.reload();
      },
      { done: t("apiCloud.conflicts.resolved"), failed: errorMessage },
    );

  // Asks before sending. The dialog gets the value lines for the chosen resolution, unlike the
  // table row, which asks for them without one. Declining ends here and nothing is sent.
  async function resolve(conflict: SyncConflict, resolution: keyof typeof decisions) {
    const { label, question } = decisions[resolution];
    const text = (
      <>
        {t(question)}
        <Lines of={valueLines(conflict, currency, t, resolution)} />
      </>
    );
    if (await ask({ title: t(label), text, tone: "danger" })) await send(conflict.id, resolution);
  }

  const look = {
    variant: "secondary",
    size: "sm",
    disabled: !can("cloud_api.conflicts.resolve") || resolving.isBusy,
  } as const;
  // Exactly null means an ordinary conflict with two possible outcomes. With a `doubleReturnOf`
  // there is nothing to choose, so the button sends KEEP_LOCAL directly and bypasses `resolve`
  // with its dialog.
  const decisionButtons = (conflict: SyncConflict) =>
    conflict.doubleReturnOf === null ? (
      <div className="row">
        {(["KEEP_LOCAL", "USE_REMOTE"] as const).map((resolution) => (
          <Button key={resolution} {...look} onClick={() => resolve(conflict, resolution)}>
            {t(decisions[resolution].label)}
          </Button>
        ))}
      </div>
    ) : (
      <Button {...look} onClick={() => send(conflict.id, "KEEP_LOCAL")}>
        {t("apiCloud.conflicts.keepReturns")}
      </Button>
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
  // Has to stay below the hooks, because React needs the same hooks to run on each render.
  if (!records.conflicts) return null;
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

/**
 * The reason, the comparison and the help on deciding belong to the two-button case. A double
 * return names the sale concerned instead.
 */
function ConflictExplanation({ conflict }: { conflict: SyncConflict }) {
  const { t } = useI18n();
  return (
    <div className={styles.sentences}>
      <b className="row">
        <TriangleAlert className="icon watch" />
        {t(conflictSubject(conflict))}
      </b>
      {conflict.doubleReturnOf === null ? (
        <>
          <p>{t(conflictReason(conflict))}</p>
          <Comparison conflict={conflict} />
          <small className="soft">{t("apiCloud.conflicts.decisionHelp")}</small>
        </>
      ) : (
        <p>{t("apiCloud.conflicts.doubleReturn", { sale: conflict.doubleReturnOf })}</p>
      )}
    </div>
  );
}

/**
 * Availability is tested first, since the difference count says something only when a comparison
 * exists. A count of 0 gets its own sentence rather than an empty list.
 */
function Comparison({ conflict }: { conflict: SyncConflict }) {
  const { t } = useI18n();
  const currency = useCurrency();
  const { comparison } = conflict;
  if (!comparison.available) return <p>{t("apiCloud.conflicts.comparisonUnavailable")}</p>;
  if (comparison.differenceCount === 0) return <p>{t("apiCloud.conflicts.sameBusinessData")}</p>;
  // Each summary line doubles as its own React key, so the lines have to differ from one another.
  const summary = differenceLines(comparison, t).map((line): [string, string] => [line, line]);
  return <Lines of={[...summary, ...valueLines(conflict, currency, t)]} />;
}

function Lines({ of: lines }: { of: [key: string, text: string][] }) {
  return (
    <ul className={styles.bullets}>
      {lines.map(([key, text]) => (
        <li key={key}>{text}</li>
      ))}
    </ul>
  );
}
