// What was typed into a form, apart from what the form was filled with.
import { isRecord } from "../../shared/untrusted.ts";

/** `current` with the changes that lead from `filled` to `typed`. Lists and sets are changed member by member. */
export function withEdits<Value>(current: Value, filled: Value, typed: Value): Value {
  return merge(current, filled, typed) as Value;
}

function merge(current: unknown, filled: unknown, typed: unknown): unknown {
  if (isList(current) && isList(filled) && isList(typed)) {
    const [before, after, now] = [keysOf(filled), keysOf(typed), keysOf(current)];
    const kept = [...current].filter((member) => after.has(keyOf(member)) || !before.has(keyOf(member)));
    const added = [...typed].filter((member) => !before.has(keyOf(member)) && !now.has(keyOf(member)));
    return current instanceof Set ? new Set([...kept, ...added]) : [...kept, ...added];
  }
  if (isRecord(current) && isRecord(filled) && isRecord(typed)) {
    const merged = Object.entries(current).map(([name, value]) => [name, merge(value, filled[name], typed[name])]);
    // A field that no record fills, such as a chosen image, stays as it is.
    return { ...typed, ...Object.fromEntries(merged) };
  }
  return hasEdits(filled, typed) ? typed : current;
}

export function hasEdits(filled: unknown, typed: unknown): boolean {
  if (isList(filled) && isList(typed)) {
    const [before, after] = [keysOf(filled), keysOf(typed)];
    return before.size !== after.size || [...after].some((key) => !before.has(key));
  }
  if (isRecord(filled) && isRecord(typed)) {
    return Object.keys({ ...filled, ...typed }).some((name) => hasEdits(filled[name], typed[name]));
  }
  return filled !== typed;
}

type List = readonly unknown[] | ReadonlySet<unknown>;

const isList = (value: unknown): value is List => Array.isArray(value) || value instanceof Set;

/** Records are told apart by their ids: their names may arrive later. */
const keyOf = (member: unknown) => (isRecord(member) ? member.id : member);

const keysOf = (list: List) => new Set([...list].map(keyOf));
