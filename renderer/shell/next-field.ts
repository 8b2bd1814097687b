// Enter leads from one field to the next.
import { type KeyboardEvent as ReactKeyboardEvent, useEffect } from "react";
import { focusField } from "./kit/fields/focus-field.ts";

export type FormField = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** What is filled in by typing or choosing, in the order of Tab. */
export function fieldsIn(box: ParentNode): FormField[] {
  const fields = box.querySelectorAll<FormField>("input:read-write, textarea:read-write, select:enabled");
  return [...fields].filter((field) => field.checkVisibility());
}

/** Searches and fields that take codes have their own use for Enter. */
const isTyped = (target: EventTarget | null): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches("input:read-write:not([type=search], [data-codes=take])");

/** Skips lists of choices, where the first letter that is typed would choose another entry. */
const fieldAfter = (fields: FormField[], field: FormField, selector = "input, textarea") =>
  fields.slice(fields.indexOf(field) + 1).find((next) => next.matches(selector));

/** What is typed next takes the place of what stands there. */
function enterField(field: FormField): void {
  focusField(field);
  if (field instanceof HTMLInputElement) field.select();
  if (field.matches("[data-codes=replace]")) refuseCodesUntilPressed(field);
}

/** Nobody has chosen this field for codes: what is scanned now is the page's, such as the barcode of a new product. */
function refuseCodesUntilPressed(field: FormField): void {
  const { codes } = field.dataset;
  field.dataset.codes = "refuse";
  const takeAgain = () => {
    field.dataset.codes = codes;
  };
  for (const event of ["pointerdown", "blur"]) field.addEventListener(event, takeAgain, { once: true });
}

const isMissingOrWrong = (field: FormField) =>
  field.matches(":invalid, [aria-invalid=true]") || (field.ariaRequired === "true" && field.value === "");

/**
 * An Enter that sends nothing moves the focus to the next field, and from the last field to the first that is missing or wrong.
 * Without it, the next number would be appended to the one just typed.
 */
export function EnterLeadsOn() {
  useEffect(() => {
    // The page's own handlers run first. Those that use the Enter have prevented its default.
    window.addEventListener("keydown", leadOn);
    return () => window.removeEventListener("keydown", leadOn);
  }, []);
  return null;
}

function leadOn(event: KeyboardEvent): void {
  const { key, target, isTrusted, defaultPrevented } = event;
  if (key !== "Enter" || !isTrusted || defaultPrevented || target !== document.activeElement) return;
  if (!isTyped(target) || sendsForm(target)) return;
  const box = target.closest("[role=dialog], main") ?? document;
  const fields = fieldsIn(box).filter(({ form }) => form === target.form);
  const next = fieldAfter(fields, target) ?? fields.find(isMissingOrWrong);
  if (!next) return;
  event.preventDefault();
  enterField(next);
}

/** Whether Enter in this field presses the main button of its form, or would if that weren't busy. */
function sendsForm({ form }: HTMLInputElement): boolean {
  const button = [...(form?.elements ?? [])].find((element) => element.matches("button:not([type=button])"));
  return button?.matches(":enabled, [aria-busy=true]") ?? false;
}

/**
 * The `onKeyDown` of a box in which Enter moves from field to field, even where it would otherwise send the form. In the last
 * field, Enter calls `afterLast`, or does what it does elsewhere. With a `selector`, only the fields that match it are entered.
 */
export function goToNextField(event: ReactKeyboardEvent<HTMLElement>, afterLast?: () => void, selector?: string): void {
  const { key, target, currentTarget } = event;
  if (key !== "Enter" || event.defaultPrevented || !isTyped(target)) return;
  const next = fieldAfter(fieldsIn(currentTarget), target, selector);
  if (!next && !afterLast) return;
  event.preventDefault();
  if (next) enterField(next);
  else afterLast?.();
}
