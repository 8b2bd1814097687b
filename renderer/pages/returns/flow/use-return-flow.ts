import { useRef, useState } from "react";
import { returnIssues } from "../../../../shared/returns/return-issues.ts";
import { missingForReturn } from "../../../../shared/returns/return-permissions.ts";
import { type Approval, noApproval, wholeApproval, withoutPin } from "../../../shell/approval.ts";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { type ReplyOf, service } from "../../../shell/service.ts";
import { missingPermissionsText } from "../../users/roles/permission-labels.ts";
import type { SaleForReturn } from "../records.ts";
import { previewIssueMessage, returnCashierErrorMessage } from "../return-messages.ts";
import {
  creationRequest,
  followsProposal,
  hasUnclearQuantity,
  newDraft,
  previewRequest,
  type ReturnDraft,
  refundFault,
  returnSummary,
  withProposedRefunds,
} from "./return-draft.ts";
import { useSaleSearch } from "./use-sale-search.ts";

export type CreatedReturn = ReplyOf<"returns:create"> & {
  saleId: string;
  refunds: ReturnType<typeof creationRequest>["refunds"];
};

/** One try at returning goods of one sale. Finding the same sale again begins another. */
interface Attempt {
  sale: SaleForReturn;
  /** Stays through failures and changes, so that the service never records the attempt twice. */
  idempotencyKey: string;
}

interface FlowEvents {
  onCreated: () => void;
  /** The flow now shows this new return. It doesn't when the cashier has moved on meanwhile. */
  onShown: (returnId: string) => void;
}

const refundIssues: readonly string[] = [returnIssues.refundTooHigh, returnIssues.refundMismatch];

export type ReturnFlow = ReturnType<typeof useReturnFlow>;

/** A return from the search for its sale to its creation. It belongs to the page, and lasts while a detail is shown. */
export function useReturnFlow({ onCreated, onShown }: FlowEvents) {
  const { t, language } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const saleSearch = useSaleSearch(begin);
  const [attempt, setAttempt] = useState<Attempt | null>(null);
  const [draft, setDraft] = useState(newDraft);
  const [manager, setManager] = useState(noApproval);
  const { text: refusal, report } = useFailure();
  const [created, setCreated] = useState<CreatedReturn | null>(null);
  const [isCreating, whileCreating] = useBusy();
  /** The outcome of an earlier attempt no longer changes the flow. */
  const newestAttempt = useRef(attempt);

  const { preview, error: previewError, isCalculating } = usePreview(attempt, draft);
  const filledDraft = preview ? withProposedRefunds(draft, preview.proposedRefunds) : draft;
  if (filledDraft !== draft) setDraft(filledDraft);

  function begin(sale: SaleForReturn | null) {
    newestAttempt.current = sale && { sale, idempotencyKey: crypto.randomUUID() };
    setAttempt(newestAttempt.current);
    setDraft(newDraft());
    setManager(withoutPin);
    report(null);
  }

  function lookUp(reference: string, saleId?: string) {
    // The former sale goes at once, so that nothing can be returned of it while the next one is searched.
    begin(null);
    if (reference.trim()) setCreated(null);
    void saleSearch.find(reference, saleId);
  }

  function reset() {
    saleSearch.reset();
    begin(null);
    setManager(noApproval);
    setCreated(null);
  }

  function edit(change: (draft: ReturnDraft) => ReturnDraft) {
    report(null);
    setDraft(change);
  }

  const approval = wholeApproval(manager);

  async function create(submitted: Attempt) {
    const { saleId } = submitted.sale;
    report(null);
    try {
      const request = { ...creationRequest(saleId, draft), idempotencyKey: submitted.idempotencyKey, ...approval };
      const result = await service.returns.createReturn({ token, return: request });
      notify(t("returns.toasts.created", { number: result.returnNumber }), "good");
      onCreated();
      if (submitted !== newestAttempt.current) return;
      setCreated({ ...result, saleId, refunds: request.refunds });
      setManager(noApproval);
      onShown(result.returnId);
    } catch (error) {
      const message = returnCashierErrorMessage(error, t, { managerPinProvided: approval !== null });
      if (submitted !== newestAttempt.current) return notify(message, "bad");
      report(new TranslatedError(message));
      setManager(withoutPin);
    }
  }

  const summary = returnSummary(draft, preview);
  const isApproved = !preview?.managerApprovalRequired || approval !== null;
  const hasReason = draft.reason.trim() !== "";
  const isComplete = summary.itemsCount > 0 && summary.refundedCents > 0 && hasReason && isApproved;
  const numberFault = hasUnclearQuantity(draft)
    ? t("returns.messages.unclearQuantity")
    : draft.refunds.map((row) => refundFault(row, t)).find(Boolean);
  const missingKeys = summary.itemsCount > 0 ? missingForReturn(can, [summary.type]) : [];
  const fault = missingKeys.length > 0 ? missingPermissionsText(missingKeys, language) : numberFault;
  // After a failed preview, the last one no longer tells what would be saved.
  const isPreviewed = preview?.canSubmit && !previewError && !isCalculating;
  const canCreate = Boolean(isPreviewed) && isComplete && !fault;
  // Refunds that follow the proposal are one preview behind it; that is nothing for the cashier to put right.
  const issue = preview?.issues.find(
    (text) => !(followsProposal(draft) && isCalculating && refundIssues.includes(text)),
  );
  const failure = refusal ?? (previewError ? returnCashierErrorMessage(previewError, t) : null);

  return {
    saleSearch,
    lookUp,
    /** Differs for each sale that is found. */
    attemptKey: attempt?.idempotencyKey,
    sale: attempt?.sale ?? null,
    draft,
    /** For goods and refunds. The manager has approved what was there, and has to see what it becomes. */
    change(change: (draft: ReturnDraft) => ReturnDraft) {
      edit(change);
      setManager(withoutPin);
    },
    explain: (texts: Partial<Pick<ReturnDraft, "reason" | "note">>) => edit((now) => ({ ...now, ...texts })),
    managerField: (name: keyof Approval) => ({
      name,
      value: manager[name],
      error: undefined,
      onValue: (text: string) => setManager({ ...manager, [name]: text }),
    }),
    preview,
    isCalculating,
    summary,
    /** What still keeps the return from being saved. */
    issue: fault ?? (issue ? previewIssueMessage(issue, t) : (saleSearch.message ?? failure)),
    /** What the last step still asks for. It lies far below the lines, so the footer tells it. */
    missing: hasReason
      ? !isApproved && t("returns.messages.approvalRequired")
      : t("returns.previewIssues.reasonRequired"),
    refusal,
    canCreate,
    isCreating,
    /** Goods were chosen, and are not returned yet. */
    isPending: !created && summary.itemsCount > 0,
    create: () => attempt && canCreate && whileCreating(() => create(attempt)),
    created,
    reset,
  };
}

/** Has the service price every change at once. The last figures of the same attempt stay until the next arrive. */
function usePreview(attempt: Attempt | null, draft: ReturnDraft) {
  const token = useToken();
  const ask = async ({ sale }: Attempt) => ({
    attempt,
    draft,
    preview: await service.returns.getReturnPreview({ token, input: previewRequest(sale.saleId, draft) }),
  });
  const { data, error, isLoading } = useLatest(attempt && (() => ask(attempt)), [token, attempt, draft]);
  const answer = data?.attempt === attempt ? data : null;
  return {
    preview: answer?.preview ?? null,
    error: attempt && error,
    isCalculating: isLoading || (!error && answer?.draft !== draft),
  };
}
