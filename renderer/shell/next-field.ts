import type { KeyboardEvent } from "react";

/**
 * The `onKeyDown` of a box whose fields are typed one after the other: Enter leads on to the next one in it. Behind the last
 * one, Enter does what it does elsewhere, such as sending the form, unless `afterLast` is given.
 */
export function goToNextField(event: KeyboardEvent<HTMLElement>, afterLast?: () => void): void {
  const { key, target, currentTarget } = event;
  if (key !== "Enter" || event.defaultPrevented || !(target instanceof HTMLInputElement)) return;
  const fields = [...currentTarget.querySelectorAll<HTMLElement>("input:read-write, textarea:read-write")];
  const next = fields[fields.indexOf(target) + 1];
  if (!next && !afterLast) return;
  event.preventDefault();
  if (next) next.focus();
  else afterLast?.();
}
