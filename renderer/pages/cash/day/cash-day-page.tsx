import { useState } from "react";
import { signedMoney } from "../../../shell/amount.tsx";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { ErrorLine, PageHead, RefreshButton } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import type { CashSessionView } from "../records.ts";
import { ClosingDialog } from "./closing-dialog.tsx";
import { type Count, type CountForm, emptyCountForm, isComplete, readCount } from "./count.ts";
import { ClosingCard, expectedAtOpening, OpeningCard } from "./count-cards.tsx";
import { CashSessionBanner } from "./session-banner.tsx";
import { SessionHistory } from "./session-history.tsx";

const noSessions: readonly CashSessionView[] = [];

/** Only the history must be readable: somebody without access to the till may still close the open day from it. */
async function loadCashDay(token: string) {
  const [open, context, sessions] = await Promise.all([
    service.cashSessions.current({ token }).catch(() => null),
    service.cashSessions.openingContext({ token }).catch(() => null),
    service.cashSessions.list({ token, limit: 120 }),
  ]);
  return { current: open ?? sessions.find(({ status }) => status === "OPEN") ?? null, context, sessions };
}

function useCountForm(expectedCents: number | null) {
  const [form, setForm] = useState(emptyCountForm);
  const onChange = (change: Partial<CountForm>) => setForm((now) => ({ ...now, ...change }));
  return { form, count: readCount(form, expectedCents), onChange };
}

export function CashSessionsPage() {
  const { t } = useI18n();
  const token = useToken();
  const currency = useCurrency();
  const notify = useToast();
  const day = useLatest(() => loadCashDay(token), [token]);
  const failure = useFailure(day.error);
  const submitting = useAction(failure);
  const { current = null, context = null, sessions = noSessions } = day.data ?? {};
  const opening = useCountForm(expectedAtOpening(context));
  const closing = useCountForm(current?.expectedCashCents ?? 0);
  const [isConfirming, setConfirming] = useState(false);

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

  async function closeDay({ id }: CashSessionView, { countedCents, note }: Count) {
    const session = { cashSessionId: id, closingCountedCashCents: countedCents, closingNote: note };
    const cents = (await service.cashSessions.close({ token, session })).closingDifferenceCents ?? 0;
    setConfirming(false);
    await day.reload();
    opening.onChange(emptyCountForm);
    closing.onChange(emptyCountForm);
    if (cents === 0) notify(t("cashSession.toasts.closedBalanced"), "good");
    else notify(t("cashSession.toasts.closedDifference", { difference: signedMoney(cents, currency) }));
  }

  const { count: openingCount } = opening;
  const { count: closingCount } = closing;
  // Until the first answer nobody knows which count is due, and one typed early would go to the wrong form.
  const isKnown = Boolean(day.data) || !day.isLoading;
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
          session={current}
          {...closing}
          {...state}
          onSubmit={() => setConfirming(isComplete(closingCount))}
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
      <SessionHistory sessions={sessions} isLoading={day.isLoading} />
      {isConfirming && current && closingCount && (
        <ClosingDialog
          session={current}
          count={closingCount}
          isBusy={submitting.isBusy}
          error={failure.text}
          onConfirm={() => submitting.run(() => closeDay(current, closingCount))}
          onCancel={() => setConfirming(false)}
        />
      )}
    </main>
  );
}
