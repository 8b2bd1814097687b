import type { Failure } from "./hooks/use-failure.ts";

/** The fields of a form that hold text. */
export type TextFieldOf<Form> = { [Name in keyof Form]: Form[Name] extends string ? Name : never }[keyof Form] & string;

/**
 * Ties text fields to the state of a form: `const field = textFields(form, setForm, failure)`, then
 * `<Field {...field("salePrice")} label={...} />`. The prefix tells the fields of several forms of a page apart.
 */
export function textFields<Form>(
  form: Form,
  setForm: (change: (form: Form) => Form) => void,
  { wrongField, unmark }: Pick<Failure, "wrongField" | "unmark">,
  prefix = "",
) {
  return (name: TextFieldOf<Form>) => ({
    name: prefix + name,
    value: form[name] as string,
    invalid: wrongField === prefix + name,
    onText(text: string) {
      unmark();
      setForm((now) => ({ ...now, [name]: text }));
    },
  });
}
