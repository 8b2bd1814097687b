import { useCallback, useState } from "react";
import { changedElsewhere } from "../changed-elsewhere.ts";
import { useI18n } from "../contexts/i18n.tsx";
import { type Clash, clashesOf, follow, hasEdits, withEdits } from "../form-edits.ts";
import type { FormProps, TextFieldOf } from "../form-fields.ts";
import { readAmount } from "../typed-numbers.ts";
import { type Failure, useReportedError } from "./use-failure.ts";
import { useLatest } from "./use-latest.ts";

interface RecordFormOptions<Stored, Form> {
  /** Null for a new record. */
  stored: Stored;
  toForm: (stored: Stored) => Form;
  /** What else the form is filled from, if that may arrive later. */
  basis?: unknown;
  /** Asks the service for the record as it is now. */
  read: (id: string) => Promise<Stored>;
  failure: Failure;
  /** The page has read the record to open it. */
  isFresh?: boolean;
  /** Fields that say something only together: whoever edits one of them decides on all. */
  together?: readonly (keyof Form)[];
  /** Fields that are filled with an amount, such as "600.00": whoever types "600" there has edited nothing. */
  amounts?: readonly TextFieldOf<Form>[];
  /** The name of the field that shows a value. */
  fieldOf?: (path: Clash["path"]) => string;
}

/** Takes a part of a form from another one, as where a page saves its sections one by one. */
export type Part<Form> = (target: Form, source: Form) => Form;

export interface RecordForm<Stored, Form> extends FormProps<Form> {
  /** The form without the edits. */
  filled: Form;
  isEdited: boolean;
  /**
   * Puts the edits on the record as it is now, and gives both to `write`. Where others have changed a value that was
   * edited here too, it says so instead, and the next save goes through.
   */
  save: <Saved extends Stored>(
    write: (form: Form, current: Stored) => Promise<Saved>,
    part?: Part<Form>,
  ) => Promise<Saved>;
  /** Drops the edits. */
  reset: (part?: Part<Form>) => void;
}

/**
 * The form of a record that another till may change while the form is open. It shows the record as it is when it opens,
 * follows it whenever the page loads it again, and saves only what was edited.
 */
export function useRecordForm<Stored extends { id: string } | null, Form extends object>({
  stored,
  toForm,
  basis,
  read,
  failure,
  isFresh = false,
  together,
  amounts = [],
  fieldOf = ([name = ""]) => name,
}: RecordFormOptions<Stored, Form>): RecordForm<Stored, Form> {
  const { t } = useI18n();
  function fill(record: Stored) {
    const filled = toForm(record);
    return { record, filled, seen: filled, form: filled };
  }
  const [state, setState] = useState(() => ({
    stored,
    basis,
    opened: null as Stored | null,
    ...fill(stored),
  }));
  const { filled, form } = state;
  const [amountFields] = useState(amounts);
  /** The form of the record as it is now, with what has been edited so far. */
  function onto(record: Stored, before: typeof state) {
    const next = toForm(record);
    // What was saved here still has its texts as they were typed.
    const asStored = (texts: Form) => withEdits(toForm(before.record), before.filled, texts);
    const edited = withSameAmounts(asStored(before.form), next, amountFields);
    return { record, ...follow({ seen: asStored(before.seen), form: edited }, next, together) };
  }

  const { data: opened, error } = useLatest(stored && !isFresh ? () => read(stored.id) : null, [stored?.id]);
  useReportedError(error, failure.report);
  if (state.stored?.id !== stored?.id) setState({ ...state, stored, ...fill(stored) });
  // The reply to a save leaves the texts as they were typed.
  else if (state.stored !== stored && state.record === stored) setState({ ...state, stored });
  else if (state.stored !== stored) setState({ ...state, stored, ...onto(stored, state) });
  else if (state.opened !== opened) setState({ ...state, opened, ...(opened && onto(opened, state)) });
  else if (state.basis !== basis) setState({ ...state, basis, ...onto(state.record, state) });

  async function save<Saved extends Stored>(
    write: (form: Form, current: Stored) => Promise<Saved>,
    part: Part<Form> = (_, source) => source,
  ): Promise<Saved> {
    const current = stored ? await read(stored.id) : stored;
    const now = onto(current, state);
    const clashes = clashesOf({ filled: now.filled, seen: part(now.filled, now.seen) });
    // Shown before it is sent, so that a refusal speaks of what is on the screen.
    setState((before) => {
      const next = { ...before, ...onto(current, before) };
      return clashes.length > 0 ? { ...next, seen: part(next.seen, next.filled) } : next;
    });
    if (clashes.length > 0)
      throw changedElsewhere(new Map(clashes.map(({ path, value }) => [fieldOf(path), value])), t);
    const sent = part(now.filled, now.form);
    const saved = await write(sent, current);
    const withSent = (texts: Form) => withEdits(texts, now.filled, sent);
    setState((after) => {
      // The form of a new record is empty for one more. What has been typed since stays.
      if (!stored) return { ...after, form: withEdits(after.filled, sent, after.form) };
      return { ...after, record: saved, filled: withSent(after.filled), seen: withSent(after.seen) };
    });
    return saved;
  }

  const setForm = useCallback(
    (change: (form: Form) => Form) =>
      setState((now) => ({ ...now, form: withSameAmounts(change(now.form), now.seen, amountFields) })),
    [amountFields],
  );
  return {
    form,
    filled,
    setForm,
    failure,
    isEdited: hasEdits(filled, withEdits(filled, state.seen, form)),
    save,
    reset: (part = (_, source) => source) =>
      setState((now) => ({ ...now, form: part(now.form, now.filled), seen: part(now.seen, now.filled) })),
  };
}

/** "600" was typed for "600.00": the same amount gets the same text. */
function withSameAmounts<Form>(typed: Form, filled: Form, names: readonly TextFieldOf<Form>[]): Form {
  const amountOf = (form: Form, name: TextFieldOf<Form>) => readAmount(form[name] as string).value;
  const same = names.filter(
    (name) => amountOf(typed, name) !== null && amountOf(typed, name) === amountOf(filled, name),
  );
  return { ...typed, ...Object.fromEntries(same.map((name) => [name, filled[name]])) };
}
