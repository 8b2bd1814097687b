/*
 * Lists the payment methods with a checkbox and move buttons each, the enabled ones first in the
 * order of the draft. Each tick or move builds a whole new list and passes it to change, which
 * writes it to the draft or refuses it. Nothing is stored until the save button of the card is
 * pressed.
 */
import { type PaymentMethod, paymentMethodCodes } from "../../../../shared/settings/payment-methods.ts";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { Card, Check, classNames, Records } from "../../../shell/kit/index.ts";
import { paymentMethodLabel } from "../../../shell/statuses.ts";
import { moved, toggled } from "../ordered-list.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";
import { MoveButtons } from "./move-buttons.tsx";
import styles from "./payments.module.css";
import { SaveBlockButton } from "./save-block-button.tsx";

/**
 * A method without an entry here is shown without a hint.
 */
const notes: Partial<Record<PaymentMethod, LabelKey>> = {
  LOYALTY_POINTS: "settings.payments.loyaltyPermission",
  CUSTOMER_CREDIT: "settings.payments.creditPermission",
};

export function PaymentMethodsCard({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  const enabled = editor.draft.enabledPaymentMethods;
  const disabled = editor.isLocked("settings.payments.methods.update");
  const title = t("settings.payments.methodsTitle");

  // An empty list is reported and never reaches the draft, so the box of the last enabled method
  // stays ticked. A list that is accepted clears the earlier failure.
  function change(enabledPaymentMethods: PaymentMethod[]) {
    if (enabledPaymentMethods.length === 0) {
      return editor.failure.report(new TranslatedError(t("settings.validation.paymentMethodRequired")));
    }
    editor.change({ enabledPaymentMethods });
    editor.failure.report(null);
  }

  // The set keeps the first occurrence of a method, so an enabled one holds its place in the
  // draft's order and is not repeated among the codes that follow.
  return (
    <Card
      flush
      heading={title}
      description={t("settings.payments.methodsDescription")}
      actions={<SaveBlockButton editor={editor} name="enabledPaymentMethods" title={title} disabled={disabled} />}
    >
      <Records>
        {[...new Set([...enabled, ...paymentMethodCodes])].map((method, index) => {
          const label = paymentMethodLabel(method, t);
          const note = notes[method];
          // Enabled methods fill the first rows, so their index is also their place in enabled,
          // and count can be the length of that list. With 3 enabled, the row at index 2 cannot
          // move down, and the rows from index 3 on have both buttons off.
          const isOn = enabled.includes(method);
          return (
            <li key={method} className={styles.row}>
              <Check
                bare
                className={classNames("grow", !isOn && "soft")}
                label={label}
                hint={note && t(note)}
                checked={isOn}
                disabled={disabled}
                onCheck={(checked) => change(toggled(enabled, method, checked))}
              />
              <MoveButtons
                labels={{
                  group: t("settings.payments.orderAria", { method: label }),
                  up: t("common.actions.moveUp"),
                  down: t("common.actions.moveDown"),
                }}
                index={index}
                count={enabled.length}
                disabled={disabled || !isOn}
                onMove={(direction) => change(moved(enabled, method, direction))}
              />
            </li>
          );
        })}
      </Records>
    </Card>
  );
}
