// What the cashier reads about the refusals, issues and approval reasons of the return service.
import { type ManagerApprovalReason, returnIssues } from "../../../shared/returns/return-issues.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { applicationErrorMessage, errorMessage, serviceSentence, TranslatedError } from "../../shell/errors.ts";

interface RefusalOptions {
  managerPinProvided?: boolean;
}

/**
 * The first match wins, and an error that matches nothing keeps the text of `errorMessage`.
 */
export function returnCashierErrorMessage(
  error: unknown,
  t: Translate,
  { managerPinProvided }: RefusalOptions = {},
): string {
  const raw = applicationErrorMessage(error) ?? "";
  const mapped = errorMessage(error);
  // Codes and sentences may stand in either text, so most tests search both.
  const both = `${raw} ${mapped}`;
  if (/FORBIDDEN|Permission insuffisante/i.test(both)) return t("returns.messages.forbidden");
  if (/MANAGER_APPROVAL_REQUIRED|Validation manager requise/i.test(both)) {
    return t(managerPinProvided ? "returns.messages.invalidManager" : "returns.messages.approvalRequired");
  }
  // The code has to be in the raw text, while "quantit" may be in either and matches both
  // "quantity" and "quantité".
  if (/RETURN_INVALID/i.test(raw) && /quantit/i.test(both)) return t("returns.messages.quantityExceeded");
  return /totalement retourn/i.test(both) ? t("returns.messages.fullyReturned") : mapped;
}

/** For the request of an action: `service.returns.cancelReturn(…).catch(explainRefusal(t))`. */
export function explainRefusal(t: Translate, options?: RefusalOptions): (error: unknown) => never {
  // Never returns, so a `.catch` with it leaves the result type as it was. `cause` keeps the
  // original error.
  return (error) => {
    throw new TranslatedError(returnCashierErrorMessage(error, t, options), { cause: error });
  };
}

export function previewIssueMessage(issue: string, t: Translate): string {
  // Issues arrive as whole texts, so the translation key is found by comparing values exactly.
  const name = (Object.keys(returnIssues) as (keyof typeof returnIssues)[]).find((key) => returnIssues[key] === issue);
  return name ? t(`returns.previewIssues.${name}`) : serviceSentence(issue);
}

/**
 * `satisfies` makes a reason without an entry a type error.
 */
const approvalTexts = {
  RETURN_OLD_OVER_30_DAYS: "oldSale",
  CASH_REFUND_HIGH: "highCash",
  CASH_REFUND_WITHOUT_ORIGINAL_CASH_PAYMENT: "methodOverride",
  REFUND_METHOD_OVERRIDE: "methodOverride",
} as const satisfies Record<ManagerApprovalReason, string>;

export function managerApprovalMessages(reasons: readonly ManagerApprovalReason[], t: Translate): string[] {
  // Two reasons share "methodOverride"; if both are given, the set leaves one message. With no
  // reasons, a general request for approval is returned.
  const messages = reasons.map((reason) => t(`returns.manager.${approvalTexts[reason]}`));
  return messages.length > 0 ? [...new Set(messages)] : [t("returns.manager.approvalRequired")];
}
