import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { paymentMethodLabel } from "../../../shell/statuses.ts";

/** Writes payments or refunds on one line, such as "Crédit client 500 F CFA · Cash 1 500 F CFA". */
export function usePaymentsText() {
  const { t } = useI18n();
  const amountText = useAmountText();
  return (payments: readonly { method: string; amountCents: number }[]) =>
    payments
      .map(({ method, amountCents }) => `${paymentMethodLabel(method, t)} ${amountText(amountCents)}`)
      .join(" · ");
}
