/*
 * Turns values that others have saved into one message per form field, worded as the field itself
 * would show them. The map is built in a function handed to ChangedElsewhere, so the controls are
 * looked up when that function runs and not when the error is created.
 */
import type { Translate } from "../../shared/translations/index.ts";
import { ChangedElsewhere } from "./errors.ts";
import { dateTime } from "./format.ts";
import { findField } from "./hooks/use-failure.ts";
import { decimalAsShown } from "./typed-numbers.ts";

/** Says at each of these fields what others have made of it. */
export const changedElsewhere = (valuesByField: ReadonlyMap<string, unknown>, t: Translate): ChangedElsewhere =>
  new ChangedElsewhere(
    () => new Map([...valuesByField].map(([field, value]) => [field, textOf(findField(field), value, t)])),
  );

/**
 * Falls back to the general message when the value has no short text: a record, a list, or a value
 * that the control can't show.
 */
function textOf(control: HTMLElement | undefined, value: unknown, t: Translate): string {
  // Null and undefined become an empty text and so count as emptied; 0 stays "0".
  const shown = isRecordOrList(value) ? undefined : shownValue(control, String(value ?? ""));
  if (shown === undefined) return t("common.messages.changedElsewhere");
  return shown === ""
    ? t("common.messages.emptiedElsewhere")
    : t("common.messages.changedElsewhereTo", { value: shortened(shown) });
}

const shortened = (text: string) => (text.length > 80 ? `${text.slice(0, 80).trimEnd()}…` : text);

const isRecordOrList = (value: unknown) => typeof value === "object" && value !== null;

/** Each choice is a button, whose title may be followed by a description. */
function labelOfChoice(choices: HTMLFieldSetElement, value: string): string | undefined {
  const choice = [...choices.querySelectorAll("button")].find((button) => button.value === value);
  // A choice without a <b> gives its whole text, and a value without a button gives undefined.
  return (choice?.querySelector("b") ?? choice)?.textContent;
}

/** As the field would show it; undefined where it shows no texts. */
function shownValue(control: HTMLElement | undefined, value: string): string | undefined {
  // A value that is not among the options gives undefined, thus the general message.
  if (control instanceof HTMLSelectElement) return [...control.options].find((option) => option.value === value)?.text;
  if (control instanceof HTMLTextAreaElement) return value;
  if (control instanceof HTMLFieldSetElement) return labelOfChoice(control, value);
  if (!(control instanceof HTMLInputElement)) return undefined;
  // An empty date skips the formatting and is returned as "", which is reported as emptied.
  if (control.type === "datetime-local" && value) return dateTime(value);
  return control.inputMode === "decimal" ? decimalAsShown(value) : value;
}
