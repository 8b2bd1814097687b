import { isSettlementDeposit } from "../../../shared/sales/settlement-reason.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Notice } from "../../shell/kit/index.ts";
import type { CashOperationView } from "./records.ts";

/** What cancelling the deposit of a customer's payment leaves as it is, and where to put that right. */
export function SettlementNotice({ operation }: { operation: CashOperationView }) {
  const { t } = useI18n();
  if (!isSettlementDeposit(operation.reason)) return null;
  return (
    <Notice tone="warning" slim>
      {t("cashOperations.cancel.debtStaysPaid")}
    </Notice>
  );
}
