/*
 * Lists cash sessions in a table, with the notes of the opening and the closing as a remark on the
 * row. One permission, cash_session.view_difference, decides whether differences, counted cash and
 * notes are shown. The columns are built from the translations and that permission, and their
 * cells tell apart what does not exist yet, shown as a dash, from what is withheld, shown as
 * hidden.
 */
import type { Translate } from "../../../../shared/translations/index.ts";
import { signedMoney } from "../../../shell/amount.tsx";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Badge, Card, type Column, DataTable, EmptyState, Money, StatusBadge } from "../../../shell/kit/index.ts";
import type { CashSessionView } from "../records.ts";
import { differenceTone } from "./count.ts";

/**
 * The loading text appears only while there are no rows. During a reload the rows already present
 * stay in place.
 */
export function SessionHistory({ sessions, isLoading }: { sessions: readonly CashSessionView[]; isLoading: boolean }) {
  const { t } = useI18n();
  const seesDifferences = useAuth().can("cash_session.view_difference");
  return (
    <Card
      flush
      heading={t("cashSession.history.title")}
      actions={<Badge>{t("cashSession.history.sessionCount", { count: sessions.length })}</Badge>}
    >
      {isLoading && sessions.length === 0 ? (
        <EmptyState title={t("cashSession.history.loadingTitle")}>
          {t("cashSession.history.loadingDescription")}
        </EmptyState>
      ) : (
        <DataTable
          dense
          columns={sessionColumns(t, seesDifferences)}
          rows={sessions}
          empty={t("tables.empty.noCashSessions")}
          getRowKey={({ id }) => id}
          // They explain the differences, and so would tell them.
          remark={(session) => seesDifferences && sessionNotes(session, t)}
        />
      )}
    </Card>
  );
}

/**
 * Returns null when neither note has text, so that no empty remark is produced.
 */
function sessionNotes({ openingNote, closingNote }: CashSessionView, t: Translate) {
  if (!openingNote && !closingNote) return null;
  return (
    <>
      {openingNote && <Note label={t("cashSession.open.note")}>{openingNote}</Note>}
      {closingNote && <Note label={t("cashSession.close.note")}>{closingNote}</Note>}
    </>
  );
}

const Note = ({ label, children }: { label: string; children: string }) => (
  <p className="small lines-kept">
    <span className="soft">{label}</span> {children}
  </p>
);

/**
 * Stands for a value that is not there, as with the closing time of an open session. It must not
 * be used for withheld values, which have their own text.
 */
const nothing = <span className="soft">-</span>;

/**
 * Expected cash is shown to everybody, so the counted cash has to be withheld along with the
 * differences: 10000 expected beside 9950 counted would give away the -50.
 */
function sessionColumns(t: Translate, seesDifferences: boolean): Column<CashSessionView>[] {
  const hidden = <span className="soft">{t("cashSession.hidden")}</span>;
  return [
    {
      key: "reference",
      header: t("tables.columns.reference"),
      dispensable: "early",
      render: ({ reference }) => <b>{reference}</b>,
    },
    {
      key: "status",
      header: t("tables.columns.status"),
      render: ({ status }) => <StatusBadge plain of="cashSession" status={status} />,
    },
    {
      key: "opening",
      header: t("sales.cashDay.opening"),
      maxWidthPx: 205,
      render: ({ openedAt }) => dateTime(openedAt),
      below: { header: t("tables.columns.openedBy"), render: ({ openedByName }) => openedByName },
    },
    {
      key: "openingDifference",
      header: t("tables.columns.openingDifference"),
      kind: "number",
      // The comparison with null lets 0 through, so a balanced opening gets its badge.
      render: ({ openingDifferenceCents: cents }) =>
        seesDifferences && cents !== null ? <Difference cents={cents} /> : hidden,
    },
    {
      key: "closing",
      header: t("sales.cashDay.closing"),
      dispensable: "late",
      maxWidthPx: 205,
      render: ({ closedAt }) => (closedAt ? dateTime(closedAt) : nothing),
      below: { header: t("tables.columns.closedBy"), render: ({ closedByName }) => closedByName },
    },
    {
      key: "expected",
      header: t("sales.cashDay.expectedCash"),
      kind: "number",
      render: ({ expectedCashCents }) => <Money cents={expectedCashCents} />,
    },
    {
      key: "counted",
      header: t("sales.cashDay.countedCash"),
      kind: "number",
      // An open session without a closing count shows a dash even to those without the permission,
      // since nothing is being withheld yet. Once it is closed, they see the hidden text.
      render({ status, closingCountedCashCents: cents }) {
        if (seesDifferences && cents !== null) return <Money cents={cents} />;
        return status === "OPEN" ? nothing : hidden;
      },
    },
    {
      key: "closingDifference",
      header: t("tables.columns.closingDifference"),
      kind: "number",
      // The status comes first: an open session has no closing difference to show or to hide,
      // whoever looks at it. Only then does the permission decide.
      render({ status, closingDifferenceCents: cents }) {
        if (status === "OPEN") return nothing;
        if (!seesDifferences) return hidden;
        return cents === null ? nothing : <Difference cents={cents} />;
      },
    },
  ];
}

/**
 * A component and not a plain helper, because useCurrency is a hook and has to be called while a
 * component renders, not from a column's render callback.
 */
function Difference({ cents }: { cents: number }) {
  return <Badge tone={differenceTone(cents)}>{signedMoney(cents, useCurrency())}</Badge>;
}
