// Enter leads from one field to the next.
import { type KeyboardEvent as ReactKeyboardEvent, useEffect } from "react";
import { focusField } from "./kit/fields/focus-field.ts";

export type FormField = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** What is filled in by typing or choosing, in the order of Tab. */
export function fieldsIn(box: ParentNode): FormField[] {
  const fields = box.querySelectorAll<FormField>("input:read-write, textarea:read-write, select:enabled");
  return [...fields].filter((field) => field.checkVisibility());
}

/** What is typed next takes the place of what stands there. */
function enterField(field: FormField): void {
  focusField(field);
  if (field instanceof HTMLInputElement) field.select();
}

/**
 * An Enter that sends nothing leads on as Tab does, and behind the last field to the first that is missing or wrong. The next
 * number would otherwise be written behind the last one.
 */
export function EnterLeadsOn() {
  useEffect(() => {
    // The last to hear of a key: whatever uses Enter has done so.
    window.addEventListener("keydown", leadOn);
    return () => window.removeEventListener("keydown", leadOn);
  }, []);
  return null;
}

function leadOn(event: KeyboardEvent): void {
  const { key, target, isTrusted, defaultPrevented } = event;
  if (key !== "Enter" || !isTrusted || defaultPrevented || target !== document.activeElement) return;
  // A search has its own Enter, and so has a field that acts on codes.
  const isTyped = "input:read-write:not([type=search], [data-codes=take])";
  if (!(target instanceof HTMLInputElement) || !target.matches(isTyped) || isSent(target)) return;
  const box = target.closest("[role=dialog], main") ?? document;
  const fields = fieldsIn(box).filter(({ form }) => form === target.form);
  const next =
    fields[fields.indexOf(target) + 1] ?? fields.find((field) => field.matches(":invalid, [aria-invalid=true]"));
  if (!next) return;
  event.preventDefault();
  enterField(next);
}

/** Whether Enter presses the button of the field's form. */
function isSent({ form }: HTMLInputElement): boolean {
  const button = [...(form?.elements ?? [])].find((element) => element.matches("button:not([type=button])"));
  return button?.matches(":enabled") ?? false;
}

/**
 * The `onKeyDown` of a box whose fields are typed one after the other, also where Enter would send its form. Behind the last
 * one, Enter does what it does elsewhere, unless `afterLast` is given. A `selector` leaves out what lies between them.
 */
export function goToNextField(event: ReactKeyboardEvent<HTMLElement>, afterLast?: () => void, selector = "*"): void {
  const { key, target, currentTarget } = event;
  if (key !== "Enter" || event.defaultPrevented || !(target instanceof HTMLInputElement)) return;
  const fields = fieldsIn(currentTarget).filter((field) => field.matches(selector));
  const next = fields[fields.indexOf(target) + 1];
  if (!fields.includes(target) || (!next && !afterLast)) return;
  event.preventDefault();
  if (next) enterField(next);
  else afterLast?.();
}
