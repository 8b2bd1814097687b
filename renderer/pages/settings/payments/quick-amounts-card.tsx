import { Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import { maxQuickAmounts } from "../../../../shared/settings/settings.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { AmountField, Button, Card, Money, submitOnly } from "../../../shell/kit/index.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";
import styles from "./payments.module.css";
import { emptyQuickAmountForm, withoutQuickAmount, withQuickAmount } from "./quick-amounts.ts";
import { SaveBlockButton } from "./save-block-button.tsx";

export function QuickAmountsCard({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  const [form, setForm] = useState(emptyQuickAmountForm);
  const { draft, failure } = editor;
  const amounts = draft.paymentQuickAmountsCents;
  const disabled = editor.isLocked("settings.payments.quick_amounts.update");
  const isEditing = form.editedCents !== null;
  const title = t("settings.payments.quickTitle");

  function changeAmounts(changed: () => number[], { resetsForm }: { resetsForm: boolean }) {
    try {
      editor.change({ paymentQuickAmountsCents: changed() });
      failure.report(null);
      if (resetsForm) setForm(emptyQuickAmountForm);
    } catch (error) {
      failure.report(error);
    }
  }
  const submit = () => changeAmounts(() => withQuickAmount(amounts, form, t), { resetsForm: true });
  const remove = (cents: number) =>
    changeAmounts(() => withoutQuickAmount(amounts, cents, t), { resetsForm: cents === form.editedCents });

  function changeForm(changed: typeof form) {
    failure.unmark("quickAmount");
    setForm(changed);
  }

  return (
    <Card
      heading={title}
      description={t("settings.payments.quickDescription")}
      actions={<SaveBlockButton editor={editor} name="paymentQuickAmountsCents" title={title} disabled={disabled} />}
    >
      <div className="stack">
        <ul className={styles.amounts}>
          {amounts.map((cents) => (
            <li key={cents} aria-current={cents === form.editedCents || undefined}>
              <b>
                <Money exact cents={cents} currency={draft.currency} />
              </b>
              <Button
                type="button"
                variant="ghost"
                icon={Pencil}
                title={t("settings.payments.edit")}
                disabled={disabled}
                onClick={() => changeForm({ text: decimalFromCents(cents), editedCents: cents })}
              />
              <Button
                type="button"
                variant="ghost"
                icon={Trash2}
                title={t("settings.payments.remove")}
                disabled={disabled}
                onClick={() => remove(cents)}
              />
            </li>
          ))}
        </ul>
        <form className={styles.amountForm} onSubmit={submitOnly(submit)}>
          <AmountField
            label={t(isEditing ? "settings.payments.editButton" : "settings.payments.newButton")}
            placeholder={t("settings.payments.amountPlaceholder")}
            name="quickAmount"
            value={form.text}
            error={failure.errorOf("quickAmount")}
            disabled={disabled}
            onValue={(text) => changeForm({ ...form, text })}
          />
          <div className="row">
            <Button
              variant="secondary"
              icon={isEditing ? Pencil : Plus}
              disabled={disabled || (!isEditing && amounts.length >= maxQuickAmounts)}
            >
              {t(isEditing ? "settings.payments.edit" : "settings.payments.addButton")}
            </Button>
            {isEditing && (
              <Button
                type="button"
                variant="ghost"
                disabled={disabled}
                onClick={() => changeForm(emptyQuickAmountForm)}
              >
                {t("common.actions.cancel")}
              </Button>
            )}
          </div>
        </form>
      </div>
    </Card>
  );
}
