import { useEffect, useState } from "react";
import { signedMoney } from "../../../shell/amount.tsx";
import { askForNews } from "../../../shell/ask-for-news.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessageIfAny, isForbidden, TranslatedError } from "../../../shell/errors.ts";
import { hasEdits } from "../../../shell/form-edits.ts";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { Card, ErrorLine, NotAllowed, PageHead, RefreshButton } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CashSessionView } from "../records.ts";
import { ClosingDialog } from "./closing-dialog.tsx";
import { type Count, type CountForm, emptyCountForm, expectedAtOpening, isComplete, readCount } from "./count.ts";
import { ClosingCard, OpeningCard } from "./count-cards.tsx";
import { CashSessionBanner } from "./session-banner.tsx";
import { SessionHistory } from "./session-history.tsx";

/** The open day or the history is enough: somebody without access to the till may still close the day from the latter. */
async function loadCashDay(token: string) {
  const [open, context, history] = await Promise.allSettled([
    service.cashSessions.current({ token }),
    service.cashSessions.openingContext({ token }),
    service.cashSessions.list({ token, limit: 120 }),
  ]);
  if (open.status === "rejected" && history.status === "rejected") throw history.reason;
  const sessions = history.status === "fulfilled" ? history.value : null;
  return {
    current: (open.status === "fulfilled" && open.value) || sessions?.find(({ status }) => status === "OPEN") || null,
    context: context.status === "fulfilled" ? context.value : null,
    sessions,
    historyError: history.status === "rejected" ? history.reason : null,
  };
}

/**
 * What is typed belongs to the count that is due, and goes when another till has done that one. An opening stays the same
 * one when only the last closing was read late.
 */
function useCountForm(expectedCents: number | null, due: string | null, isOpen: boolean) {
  const [typed, setTyped] = useState({ form: emptyCountForm, due });
  const isReadLate = typed.due === null && !isOpen;
  if (due !== null && due !== typed.due) setTyped({ form: isReadLate ? typed.form : emptyCountForm, due });
  const onChange = (change: Partial<CountForm>) => setTyped((now) => ({ form: { ...now.form, ...change }, due }));
  return { form: typed.form, count: readCount(typed.form, expectedCents), onChange };
}

export function CashSessionsPage() {
  const { t } = useI18n();
  const token = useToken();
  const currency = useCurrency();
  const notify = useToast();
  const day = useLatest(() => loadCashDay(token), [token]);
  const failure = useFailure(day.error);
  const submitting = useAction(failure);
  const { current = null, context = null, sessions = day.error ? null : [], historyError } = day.data ?? {};
  /** The closing of the open day, or the opening after the last one; null while neither is known. */
  const due = current?.id ?? context?.previousCashSessionId ?? context?.registerId ?? null;
  const opening = useCountForm(expectedAtOpening(context), due, current !== null);
  const closing = useCountForm(current?.expectedCashCents ?? 0, due, current !== null);
  /** The day whose closing waits for a last yes. */
  const [confirmedId, setConfirmedId] = useState<string | null>(null);
  const { form: shownForm } = current ? closing : opening;
  useLeaveGuard(hasEdits(emptyCountForm, shownForm), unsavedChangesQuestion(t));
  useEffect(() => void askForNews(), []);

  async function refresh() {
    failure.report(null);
    if (!(await day.reload())) return;
    // The expected cash may have moved, so the drawer is counted again.
    closing.onChange({ amount: "" });
    notify(t("cashSession.toasts.refreshed"), "good");
  }

  async function openDay({ countedCents, note }: Count) {
    const session = { openingCountedCashCents: countedCents, openingNote: note };
    const { reference } = await service.cashSessions.open({ token, session });
    await day.reload();
    opening.onChange(emptyCountForm);
    notify(t("cashSession.toasts.opened", { reference }), "good");
  }

  /** What was counted against what is expected now: another till may have sold in the meantime. */
  async function countAgain(): Promise<Count | null> {
    const latest = await loadCashDay(token);
    day.setData(latest);
    const count = latest.current && readCount(closing.form, latest.current.expectedCashCents);
    setConfirmedId(isComplete(count) && latest.current ? latest.current.id : null);
    return count;
  }

  async function closeDay({ id }: CashSessionView, { countedCents, differenceCents, note }: Count) {
    // At an opening, the service asks. Here the page does: whoever counts has to see a difference that the news has changed.
    await askForNews();
    const latest = await countAgain();
    if (latest?.differenceCents !== differenceCents) throw new TranslatedError(t("cashSession.close.changed"));
    const session = { cashSessionId: id, closingCountedCashCents: countedCents, closingNote: note };
    const cents = (await service.cashSessions.close({ token, session })).closingDifferenceCents ?? 0;
    setConfirmedId(null);
    await day.reload();
    closing.onChange(emptyCountForm);
    if (cents === 0) notify(t("cashSession.toasts.closedBalanced"), "good");
    else notify(t("cashSession.toasts.closedDifference", { difference: signedMoney(cents, currency) }));
  }

  const { count: openingCount } = opening;
  const { count: closingCount } = closing;
  // Without an answer nobody knows which count is due, and one typed early would go to the wrong form.
  const isKnown = day.data !== null;
  const state = { isLoading: day.isLoading, isBusy: submitting.isBusy };
  return (
    <main className="page">
      <PageHead
        eyebrow={t("cashSession.page.eyebrow")}
        title={t("cashSession.page.title")}
        description={t("cashSession.page.description")}
      >
        <RefreshButton loading={day.isLoading} onClick={refresh} />
      </PageHead>
      <ErrorLine>{failure.text}</ErrorLine>
      {isKnown && <CashSessionBanner session={current} />}
      {current && (
        <ClosingCard
          key={current.id}
          session={current}
          {...closing}
          {...state}
          onSubmit={() => submitting.run(countAgain)}
        />
      )}
      {isKnown && !current && (
        <OpeningCard
          context={context}
          {...opening}
          {...state}
          onSubmit={() => isComplete(openingCount) && submitting.run(() => openDay(openingCount))}
        />
      )}
      {sessions && <SessionHistory sessions={sessions} isLoading={day.isLoading} />}
      {isForbidden(historyError) ? (
        <Card flush heading={t("cashSession.history.title")}>
          <NotAllowed />
        </Card>
      ) : (
        <ErrorLine>{errorMessageIfAny(historyError)}</ErrorLine>
      )}
      {current && current.id === confirmedId && closingCount && (
        <ClosingDialog
          session={current}
          count={closingCount}
          isBusy={submitting.isBusy}
          error={failure.text}
          onConfirm={() => submitting.run(() => closeDay(current, closingCount))}
          onCancel={() => setConfirmedId(null)}
        />
      )}
    </main>
  );
}
