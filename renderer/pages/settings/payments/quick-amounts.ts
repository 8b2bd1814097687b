// The amounts that the till offers as buttons, while they are being edited. They are never sorted.
import { maxQuickAmountCents, maxQuickAmounts } from "../../../../shared/settings/settings.ts";
import type { Translate } from "../../../../shared/translations/index.ts";
import { FieldError, TranslatedError } from "../../../shell/errors.ts";
import { readAmount, requireNumber } from "../../../shell/typed-numbers.ts";

interface QuickAmountForm {
  text: string;
  /** The amount that the text will replace; null adds one. */
  editedCents: number | null;
}

export function withQuickAmount(
  amounts: readonly number[],
  { text, editedCents }: QuickAmountForm,
  t: Translate,
): number[] {
  const tooLow = t("settings.validation.quickAmountPositive");
  const invalid = t("validation.invalidMoney", { field: t("validation.thisField") });
  const typed = readAmount(text, { min: 1, max: maxQuickAmountCents, missing: tooLow, tooLow, invalid });
  const cents = requireNumber("quickAmount", typed);
  // Somebody else may have removed it meanwhile.
  if (editedCents !== null && amounts.includes(editedCents)) {
    return [...new Set(amounts.map((amount) => (amount === editedCents ? cents : amount)))];
  }
  if (amounts.length >= maxQuickAmounts)
    throw new FieldError("quickAmount", t("settings.validation.quickAmountMaximum"));
  return [...new Set([...amounts, cents])];
}

export function withoutQuickAmount(amounts: readonly number[], cents: number, t: Translate): number[] {
  if (amounts.length === 1) throw new TranslatedError(t("settings.validation.quickAmountMinimum"));
  return amounts.filter((amount) => amount !== cents);
}
