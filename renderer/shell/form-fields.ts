import type { Failure } from "./hooks/use-failure.ts";

/** What a part of a page is given to show a form and to change it. */
export interface FormProps<Form> {
  form: Form;
  setForm: (change: (form: Form) => Form) => void;
  failure: Failure;
}

/** What ties one field to its form. */
export interface FormFieldProps {
  name: string;
  value: string;
  error: string | undefined;
  onValue: (value: string) => void;
}

/** The fields of a form that hold text, choices of a select included. */
export type TextFieldOf<Form> = { [Name in keyof Form]: Form[Name] extends string ? Name : never }[keyof Form] & string;

/**
 * `const field = textFields({ form, setForm, failure })`, then `<Field {...field("salePrice")} label={...} />`.
 * The prefix tells the fields of several forms of a page apart.
 */
export function textFields<Form>({ form, setForm, failure }: FormProps<Form>, prefix = "") {
  return (name: TextFieldOf<Form>): FormFieldProps => ({
    name: prefix + name,
    value: form[name] as string,
    error: failure.errorOf(prefix + name),
    onValue(value) {
      failure.unmark(prefix + name);
      setForm((now) => ({ ...now, [name]: value }));
    },
  });
}
