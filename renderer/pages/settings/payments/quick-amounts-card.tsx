/*
 * Edits the quick amounts of the draft, with one form for both adding and replacing. The amount in
 * editedCents decides which of the two it does. Text typed into the form is held by the editor as
 * a refused text until the form takes it or is reset. Submitting and removing both go through
 * changeAmounts, which puts the new list into the draft or reports why it was refused.
 */
import { Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { decimalFromCents } from "../../../../shared/pricing/amounts.ts";
import { maxQuickAmounts } from "../../../../shared/settings/settings.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { AmountField, Button, Card, Money, submitOnly } from "../../../shell/kit/index.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";
import styles from "./payments.module.css";
import { withoutQuickAmount, withQuickAmount } from "./quick-amounts.ts";
import { SaveBlockButton } from "./save-block-button.tsx";

export function QuickAmountsCard({ editor }: { editor: SettingsEditor }) {
  const { t } = useI18n();
  /** The amount that the typed one will replace; null adds one. No amount is listed twice, so this names its place. */
  const [editedCents, setEditedCents] = useState<number | null>(null);
  const { draft, failure } = editor;
  const amounts = draft.paymentQuickAmountsCents;
  const disabled = editor.isLocked("settings.payments.quick_amounts.update");
  const isEditing = editedCents !== null;
  // Typed text comes first, then the amount being edited, then an empty field. An emptied field is
  // kept as "", which ?? lets through, so the old amount does not jump back in.
  const text = editor.refusedTexts.quickAmount?.text ?? (isEditing ? decimalFromCents(editedCents) : "");
  const title = t("settings.payments.quickTitle");
  const submitLabel = t(isEditing ? "settings.payments.edit" : "settings.payments.addButton");

  // Takes a function because building the list can throw, and the throw has to happen inside the
  // try. It comes before editor.change, so a refused amount leaves the draft as it was.
  function changeAmounts(changed: () => number[], { resetsForm }: { resetsForm: boolean }) {
    try {
      editor.change({ paymentQuickAmountsCents: changed() });
      failure.report(null);
      // Reached only after the draft took the change; after a refusal, the typed text stays for
      // correction.
      if (resetsForm) edit(null);
    } catch (error) {
      failure.report(error);
    }
  }
  // With 5.00 and 10.00 listed and 10.00 being edited, the text "20" gives 5.00 and 20.00, and the
  // form goes back to adding.
  const submit = () => changeAmounts(() => withQuickAmount(amounts, { text, editedCents }, t), { resetsForm: true });
  // Removing another amount than the edited one leaves the form and its text alone.
  const remove = (cents: number) =>
    changeAmounts(() => withoutQuickAmount(amounts, cents, t), { resetsForm: cents === editedCents });

  // Starts the editing of an amount, or goes back to adding with null. The typed text has to be
  // dropped here, because it would otherwise hide the amount that was just chosen.
  function edit(cents: number | null) {
    failure.unmark("quickAmount");
    editor.refuseText("quickAmount");
    setEditedCents(cents);
  }
  /** Only the form's own button takes the amount, so a save that went through would look as if it had. */
  function type(typed: string) {
    failure.unmark("quickAmount");
    const fault = t("settings.validation.quickAmountFirst", { button: submitLabel });
    // An empty field means nothing is pending while adding, so the entry is cleared. While
    // editing, it is still an unfinished change and stays refused.
    editor.refuseText("quickAmount", typed || isEditing ? { text: typed, fault } : undefined);
  }

  // A full list blocks only adding, since replacing an amount does not make the list longer.
  return (
    <Card
      heading={title}
      description={t("settings.payments.quickDescription")}
      actions={<SaveBlockButton editor={editor} name="paymentQuickAmountsCents" title={title} disabled={disabled} />}
    >
      <div className="stack">
        <ul className={styles.amounts}>
          {amounts.map((cents) => (
            <li key={cents} aria-current={cents === editedCents || undefined}>
              <b>
                <Money cents={cents} currency={draft.currency} />
              </b>
              <Button
                type="button"
                variant="ghost"
                icon={Pencil}
                title={t("settings.payments.edit")}
                disabled={disabled}
                onClick={() => edit(cents)}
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
            value={text}
            error={failure.errorOf("quickAmount")}
            disabled={disabled}
            onValue={type}
          />
          <div className="row">
            <Button
              variant="secondary"
              icon={isEditing ? Pencil : Plus}
              disabled={disabled || (!isEditing && amounts.length >= maxQuickAmounts)}
            >
              {submitLabel}
            </Button>
            {isEditing && (
              <Button type="button" variant="ghost" disabled={disabled} onClick={() => edit(null)}>
                {t("common.actions.cancel")}
              </Button>
            )}
          </div>
        </form>
      </div>
    </Card>
  );
}
