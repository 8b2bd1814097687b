import { useCallback, useState } from "react";
import { hasEdits, withEdits } from "../form-edits.ts";
import type { FormProps } from "../form-fields.ts";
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
}

export interface RecordForm<Stored, Form> extends FormProps<Form> {
  /** The form without the edits. */
  filled: Form;
  isEdited: boolean;
  /** Puts the edits on the record as it is now, and gives both to `write`. */
  save: <Saved>(write: (form: Form, current: Stored) => Promise<Saved>) => Promise<Saved>;
  /** Drops the edits. */
  reset: () => void;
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
  together = [],
}: RecordFormOptions<Stored, Form>): RecordForm<Stored, Form> {
  const fill = (record: Stored) => ({ record, filled: toForm(record), form: toForm(record) });
  const [state, setState] = useState(() => ({
    stored,
    basis,
    opened: null as Stored | null,
    /** The reply to the last save. */
    saved: null as unknown,
    ...fill(stored),
  }));
  const { filled, form } = state;

  /** The form of the record as it is now, with what has been edited so far. */
  function follow(record: Stored, edited: Pick<typeof state, "filled" | "form">) {
    const current = toForm(record);
    const next = withEdits(current, edited.filled, edited.form);
    if (together.some((name) => hasEdits(edited.filled[name], edited.form[name]))) {
      for (const name of together) next[name] = edited.form[name];
    }
    return { record, filled: current, form: next };
  }

  const { data: opened, error } = useLatest(stored && !isFresh ? () => read(stored.id) : null, [stored?.id]);
  useReportedError(error, failure.report);
  if (state.stored?.id !== stored?.id) setState({ ...state, stored, ...fill(stored) });
  // After a save the texts stay as they were typed.
  else if (state.stored !== stored && state.saved === stored) setState({ ...state, stored, record: stored });
  else if (state.stored !== stored) setState({ ...state, stored, ...follow(stored, state) });
  else if (state.opened !== opened) setState({ ...state, opened, ...(opened && follow(opened, state)) });
  else if (state.basis !== basis) setState({ ...state, basis, ...follow(state.record, state) });

  async function save<Saved>(write: (form: Form, current: Stored) => Promise<Saved>): Promise<Saved> {
    const current = stored ? await read(stored.id) : stored;
    const sent = follow(current, state);
    // Shown before it is sent, so that a refusal speaks of what is on the screen.
    setState((now) => ({ ...now, ...follow(current, now) }));
    const saved = await write(sent.form, current);
    setState((now) => ({ ...now, saved, filled: sent.form }));
    return saved;
  }

  const setForm = useCallback(
    (change: (form: Form) => Form) => setState((now) => ({ ...now, form: change(now.form) })),
    [],
  );
  return {
    form,
    filled,
    setForm,
    failure,
    isEdited: hasEdits(filled, form),
    save,
    reset: () => setState((now) => ({ ...now, form: now.filled })),
  };
}
