import { type FormEvent, useState } from "react";
import { useI18n } from "../../contexts/i18n.tsx";
import { focusField } from "./focus-field.ts";

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/**
 * A form without `noValidate` is stopped by the browser at an empty required field or an impossible date. The field then
 * says so in our words and in the place of its other errors, and the browser's bubble stays away.
 */
export function useOwnValidation(label: string | undefined, value: unknown) {
  const { t } = useI18n();
  const [refused, setRefused] = useState<{ value: unknown; isMissing: boolean } | null>(null);
  if (refused && refused.value !== value) setRefused(null);

  function onInvalid(event: FormEvent<Control>) {
    event.preventDefault();
    const control = event.currentTarget;
    setRefused({ value, isMissing: control.validity.valueMissing && !control.validity.badInput });
    const first = [...(control.form?.elements ?? [])].find((other) => other.matches(":invalid:not(fieldset)"));
    // By the next frame the error stands under the field, and is scrolled into view with it.
    if (first === control) requestAnimationFrame(() => focusField(control));
  }

  const field = label ?? t("validation.thisField");
  const error = refused && t(refused.isMissing ? "validation.required" : "validation.invalid", { field });
  return { error, onInvalid, onInput: () => setRefused(null) };
}
