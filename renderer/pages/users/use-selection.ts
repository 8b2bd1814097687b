import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { isLastingRefusal } from "../../shell/errors.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion } from "../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../shell/hooks/use-record-form.ts";
import { ask } from "../../shell/kit/index.ts";

interface Identified {
  id: string;
}

interface SelectionOptions<Detail, Form> {
  canRead: boolean;
  read: (id: string) => Promise<Detail>;
  toForm: (detail: Detail | null) => Form;
  /** The shown record stays while the next one loads, and is selected again if that fails. */
  keepsShown?: boolean;
  /** Whenever a record is shown; null begins a new one. */
  onShow: (detail: Detail | null) => void;
  failure: Failure;
}

/** The selected row of a list, its loaded detail and its form. Only the reply to the latest selection counts. */
export function useSelection<Detail extends Identified, Form extends object>(options: SelectionOptions<Detail, Form>) {
  const { t } = useI18n();
  const { canRead, read, toForm, keepsShown = false, onShow, failure } = options;
  const [selection, setSelection] = useState({
    id: null as string | null,
    detail: null as Detail | null,
    isLoading: false,
  });
  // Read after an `await`, where the state of the render that began it is out of date.
  const latest = useRef(selection);
  const record = useRecordForm<Detail | null, Form>({ stored: selection.detail, toForm, read, failure, isFresh: true });
  const isEdited = useRef(record.isEdited);
  isEdited.current = record.isEdited;
  /** The list may arrive only after somebody has begun a new record, or when none is shown any more. */
  const hasBegun = useRef(false);
  const [newForms, setNewForms] = useState(0);

  function set(next: typeof selection) {
    latest.current = next;
    setSelection(next);
  }

  /** Selects a record that is already at hand, such as the reply to a write. Null selects nothing. */
  function show(detail: Detail | null) {
    set({ id: detail?.id ?? null, detail, isLoading: false });
    onShow(detail);
  }

  async function load(id: string) {
    hasBegun.current = true;
    if (!keepsShown) show(null);
    const request = { id, detail: latest.current.detail, isLoading: true };
    set(request);
    failure.report(null);
    try {
      const detail = await read(id);
      if (latest.current === request) show(detail);
    } catch (error) {
      if (latest.current !== request) return;
      set({ ...request, id: keepsShown ? (request.detail?.id ?? null) : id, isLoading: false });
      failure.report(error);
    }
  }

  /**
   * Reads the selected record as it is now. What is returned shows it with the edits, or tells that it is gone: false when
   * another record has been selected or saved meanwhile.
   */
  async function readAgain(): Promise<() => boolean> {
    const shown = latest.current;
    if (!shown.detail || shown.isLoading) return () => true;
    let showIt: () => void;
    try {
      const detail = await read(shown.detail.id);
      showIt = () => set({ ...shown, detail });
    } catch (error) {
      if (!isLastingRefusal(error)) throw error;
      // What was typed for it stays in sight.
      showIt = () => failure.report(error);
    }
    return () => {
      const isCurrent = latest.current === shown;
      if (isCurrent) showIt();
      return isCurrent;
    };
  }

  /** Asks before another record takes the place of unsaved changes. */
  async function leave(action: () => void) {
    if (!record.isEdited || (await ask(unsavedChangesQuestion(t)))) action();
  }

  function select(id: string) {
    if (id !== latest.current.id) void leave(() => void load(id));
  }

  /** Selects the first row of the first list. After that, only the user selects another one. */
  async function follow(rows: readonly Identified[] | null) {
    if (!rows) return;
    if (latest.current.id !== null) (await readAgain())();
    else if (rows[0] && !hasBegun.current && !isEdited.current) await load(rows[0].id);
  }

  const startNew = () =>
    leave(() => {
      show(null);
      record.reset();
      hasBegun.current = true;
      setNewForms((count) => count + 1);
    });

  const deselect = useEffectEvent(() => show(null));
  useEffect(() => {
    if (!canRead && selection.id !== null) deselect();
  }, [canRead, selection.id]);

  return {
    ...selection,
    record,
    /** Counts the new records that were begun; 0 while a stored one is shown. */
    newForms: selection.id === null ? newForms : 0,
    show,
    load,
    select,
    follow,
    readAgain,
    leave,
    startNew,
  };
}
