import type { LabelKey, Translate } from "../../../../shared/translations/index.ts";
import { FieldError } from "../../../shell/errors.ts";
import type { TextFieldOf } from "../../../shell/form-fields.ts";
import { type NumberFault, parseMoneyCents, parseNonNegativeInteger } from "./amounts.ts";

/**
 * Reads the fields of a form, one after the other. The first that is wrong stops it with a `FieldError` for the field of
 * that name, behind `prefix` where a page has several forms.
 */
export function formReader<Form>(form: Form, t: Translate, prefix = "") {
  const textOf = (name: TextFieldOf<Form>) => form[name] as string;
  function stop(name: string, label: LabelKey, fault: NumberFault): never {
    throw new FieldError(prefix + name, t(`validation.${fault}`, { field: t(label) }));
  }
  function money(name: TextFieldOf<Form>, label: LabelKey): number {
    const { value, fault } = parseMoneyCents(textOf(name));
    return fault ? stop(name, label, fault) : value;
  }
  return {
    money,
    /** Null when the field is left empty. */
    optionalMoney: (name: TextFieldOf<Form>, label: LabelKey) => (textOf(name).trim() ? money(name, label) : null),
    wholeNumber(name: TextFieldOf<Form>, label: LabelKey): number {
      const { value, fault } = parseNonNegativeInteger(textOf(name));
      return fault ? stop(name, label, fault) : value;
    },
    text: (name: TextFieldOf<Form>, label: LabelKey) => textOf(name) || stop(name, label, "required"),
  };
}
