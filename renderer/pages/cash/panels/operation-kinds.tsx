/*
 * Draws one button per cash operation type and reports the pressed one through `onChoose`. The
 * shared rules supply the order, the permission and the approval badge, while `cards` adds the
 * icon and description. The choice itself belongs to the caller, which passes it back as `chosen`.
 */
import { ArrowDownToLine, ArrowUpFromLine, Scale, ShoppingBag } from "lucide-react";
import {
  type CashOperationType,
  cashOperationRules,
  cashOperationTypes,
} from "../../../../shared/cash/cash-operations.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge } from "../../../shell/kit/index.ts";
import styles from "./panels.module.css";

/**
 * Looked up by operation type, so each type listed in `cashOperationTypes` needs an entry here;
 * without one, the destructuring in the map would throw.
 */
const cards = {
  WITHDRAWAL: { icon: ArrowUpFromLine, description: "cashOperations.action.withdrawalDescription" },
  DEPOSIT: { icon: ArrowDownToLine, description: "cashOperations.action.depositDescription" },
  EXPENSE: { icon: ShoppingBag, description: "cashOperations.action.expenseDescription" },
  CORRECTION: { icon: Scale, description: "cashOperations.action.correctionDescription" },
} as const;

interface OperationKindsProps {
  chosen: CashOperationType | undefined;
  hasSession: boolean;
  disabled: boolean;
  onChoose: (type: CashOperationType) => void;
}

/**
 * `disabled` blocks the whole fieldset, whereas a missing session or permission blocks single
 * buttons.
 */
export function OperationKinds({ chosen, hasSession, disabled, onChoose }: OperationKindsProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  return (
    <fieldset className={styles.kinds} aria-label={t("cashOperations.form.actionsAria")} disabled={disabled}>
      {cashOperationTypes.map((type) => {
        const { icon: KindIcon, description } = cards[type];
        const { permission, needsApproval } = cashOperationRules[type];
        const label = t(`cashOperations.action.${type}`);
        // The tooltip explains why a button is blocked. A missing session takes precedence over a
        // missing permission when the title is chosen below.
        const tooltip = can(permission) ? label : t("cashOperations.form.permissionDenied");
        return (
          <button
            key={type}
            type="button"
            title={hasSession ? tooltip : t("cashOperations.empty.title")}
            aria-pressed={type === chosen}
            disabled={!hasSession || !can(permission)}
            onClick={() => onChoose(type)}
          >
            <span className="row">
              <KindIcon className="icon" />
              <b>{label}</b>
              <Badge className="push" tone={needsApproval ? "warning" : "neutral"}>
                {t(needsApproval ? "cashOperations.form.sensitive" : "common.status.active")}
              </Badge>
            </span>
            <small>{t(description)}</small>
          </button>
        );
      })}
    </fieldset>
  );
}
