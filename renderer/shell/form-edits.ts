// What somebody has edited in a form, apart from what the form was filled with, while others may change its record.
import { isRecord } from "../../shared/untrusted.ts";

/** A form that is open while its record may change. */
export interface Editing<Form> {
  form: Form;
  /** The record as it is now. */
  filled: Form;
  /** What the edits began from. It differs from `filled` in what has been changed both here and elsewhere. */
  seen: Form;
}

/** Shows the record as it is now, with the edits. Whoever edits one of the fields `together` decides on all of them. */
export function follow<Form extends object>(
  { form, seen }: Pick<Editing<Form>, "form" | "seen">,
  filled: Form,
  together: readonly (keyof Form)[] = [],
): Editing<Form> {
  const next = withEdits(filled, seen, form);
  if (together.some((name) => hasEdits(seen[name], form[name]))) {
    for (const name of together) next[name] = form[name];
  }
  return { form: next, filled, seen: lastSeen(filled, seen, next) as Form };
}

/** `current` with the changes that lead from `seen` to `typed`. Lists and sets are changed member by member. */
export function withEdits<Value>(current: Value, seen: Value, typed: Value): Value {
  return merge(current, seen, typed) as Value;
}

function merge(current: unknown, seen: unknown, typed: unknown): unknown {
  if (isList(current) && isList(seen) && isList(typed)) {
    const members = mergeMembers([...current], [...seen], [...typed]);
    return current instanceof Set ? new Set(members) : members;
  }
  if (isRecord(current) && isRecord(seen) && isRecord(typed)) {
    const merged = Object.entries(current).map(([name, value]) => [name, merge(value, seen[name], typed[name])]);
    // A field that no record fills, such as a chosen image, stays as it is.
    return { ...typed, ...Object.fromEntries(merged) };
  }
  return hasEdits(seen, typed) ? typed : current;
}

function mergeMembers(current: unknown[], seen: unknown[], typed: unknown[]): unknown[] {
  const [now, before, after] = [byKey(current), byKey(seen), byKey(typed)];
  const kept = [...now].filter(([key]) => after.has(key) || !before.has(key));
  const members = kept.map(([key, member]) => merge(member, before.get(key), after.get(key)));
  const merged = isReordered(seen, typed) ? inOrderOf(typed, members) : members;
  for (const [index, member] of typed.entries()) {
    const key = keyOf(member);
    if (before.has(key) || now.has(key)) continue;
    // An added member stays behind the same neighbours as in the form.
    const neighbours = typed.slice(0, index).map(keyOf);
    merged.splice(merged.findLastIndex((other) => neighbours.includes(keyOf(other))) + 1, 0, member);
  }
  return merged;
}

export function hasEdits(seen: unknown, typed: unknown): boolean {
  if (seen === typed) return false;
  if (isList(seen) && isList(typed)) {
    const [before, after] = [byKey(seen), byKey(typed)];
    return before.size !== after.size || [...after.keys()].some((key) => !before.has(key));
  }
  if (isRecord(seen) && isRecord(typed)) {
    return Object.keys({ ...seen, ...typed }).some((name) => hasEdits(seen[name], typed[name]));
  }
  return true;
}

/** For a request that leaves alone what it doesn't name. */
export const changedMembers = <Payload extends object>(before: Payload, payload: Payload): Partial<Payload> =>
  Object.fromEntries(
    Object.entries(payload).filter(([name, value]) => hasEdits(before[name as keyof Payload], value)),
  ) as Partial<Payload>;

/** The record as it is now, except for what was edited in another way than it has been changed since. */
function lastSeen(filled: unknown, seen: unknown, typed: unknown): unknown {
  if (isList(filled) && isList(seen) && isList(typed)) {
    const [before, after] = [byKey(seen), byKey(typed)];
    const members = [...byKey(filled)].map(([key, member]) =>
      before.has(key) && after.has(key) ? lastSeen(member, before.get(key), after.get(key)) : member,
    );
    const isOrderedTwice = [seen, filled].every((other) => isReordered(other, typed)) && isReordered(seen, filled);
    const known = isOrderedTwice ? inOrderOf(seen, members) : members;
    return filled instanceof Set ? new Set(known) : known;
  }
  if (isRecord(filled) && isRecord(seen) && isRecord(typed)) {
    return Object.fromEntries(
      Object.entries(filled).map(([name, value]) => [name, lastSeen(value, seen[name], typed[name])]),
    );
  }
  return hasEdits(filled, typed) ? seen : filled;
}

/** A value that has been changed both here and elsewhere. */
export interface Clash {
  /** The names that lead to it. */
  path: readonly string[];
  /** What it has become elsewhere. */
  value: unknown;
}

export const clashesOf = <Form>({ filled, seen }: Pick<Editing<Form>, "filled" | "seen">): Clash[] =>
  differences(filled, seen, []);

function differences(filled: unknown, seen: unknown, path: readonly string[]): Clash[] {
  if (filled === seen) return [];
  if (isList(filled) && isList(seen)) {
    const before = byKey(seen);
    const inside = [...byKey(filled)].flatMap(([key, member]) =>
      differences(member, before.get(key), [...path, String(key)]),
    );
    return isReordered(seen, filled) ? [{ path, value: filled }, ...inside] : inside;
  }
  if (isRecord(filled) && isRecord(seen)) {
    return Object.keys(filled).flatMap((name) => differences(filled[name], seen[name], [...path, name]));
  }
  return [{ path, value: filled }];
}

type List = readonly unknown[] | ReadonlySet<unknown>;

const isList = (value: unknown): value is List => Array.isArray(value) || value instanceof Set;

/** Records are told apart by their ids: their names may arrive later. */
const keyOf = (member: unknown) => (isRecord(member) ? member.id : member);

const byKey = (list: List) => new Map([...list].map((member) => [keyOf(member), member]));

/** Whether the members that two lists share stand in another order. A set has none. */
function isReordered(one: List, other: List): boolean {
  if (one instanceof Set) return false;
  const [ones, others] = [byKey(one), byKey(other)];
  const order = [...others.keys()].filter((key) => ones.has(key));
  return [...ones.keys()].filter((key) => others.has(key)).some((key, index) => key !== order[index]);
}

/** The members in the order of a list; those that it lacks come last. */
function inOrderOf(list: List, members: readonly unknown[]): unknown[] {
  const order = [...byKey(list).keys()];
  const rank = (member: unknown) => (order.includes(keyOf(member)) ? order.indexOf(keyOf(member)) : order.length);
  return members.toSorted((one, other) => rank(one) - rank(other));
}
