import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import type { TextFieldOf } from "../../../shell/form-fields.ts";
import { readAmount, readWholeNumber, requireNumber } from "../../../shell/typed-numbers.ts";

/** The service stores no larger number. */
export const largestNumber = 2_147_483_647;

/**
 * Reads the fields of a form, one after the other. The first that is wrong stops it with a `FieldError` for the field of
 * that name, behind `prefix` where a page has several forms.
 */
export function formReader<Form>(form: Form, t: Translate, prefix = "") {
  const textOf = (name: TextFieldOf<Form>) => form[name] as string;
  const required = (label: LabelKey) => t("validation.required", { field: t(label) });
  function money(name: TextFieldOf<Form>, label: LabelKey): number {
    const field = t(label);
    const typed = readAmount(textOf(name), {
      max: largestNumber,
      missing: required(label),
      tooLow: t("validation.nonNegative", { field }),
      invalid: t("validation.invalidMoney", { field }),
    });
    return requireNumber(prefix + name, typed);
  }
  return {
    money,
    /** Null when the field is left empty. */
    optionalMoney: (name: TextFieldOf<Form>, label: LabelKey) => (textOf(name).trim() ? money(name, label) : null),
    wholeNumber(name: TextFieldOf<Form>, label: LabelKey): number {
      const invalid = t("validation.nonNegativeInteger", { field: t(label) });
      const typed = readWholeNumber(textOf(name), { max: largestNumber, missing: required(label), invalid });
      return requireNumber(prefix + name, typed);
    },
    text(name: TextFieldOf<Form>, label: LabelKey): string {
      if (!textOf(name)) throw new FieldError(prefix + name, required(label));
      return textOf(name);
    },
  };
}
