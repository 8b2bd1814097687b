import { useEffect, useEffectEvent, useRef, useState } from "react";

interface Identified {
  id: string;
}

interface SelectionOptions<Detail> {
  canRead: boolean;
  read: (id: string) => Promise<Detail>;
  /** The shown record stays while the next one loads, and is selected again if that fails. */
  keepsShown?: boolean;
  /** Whether the editor holds anything that a new record does not start with. */
  isEditorFilled: boolean;
  /** Fills the editor; null begins a new record. */
  onShow: (detail: Detail | null) => void;
  /** Null when a request begins. */
  onError: (error: unknown) => void;
}

/** The selected row of a list and its loaded detail. Only the reply to the latest selection counts. */
export function useSelection<Detail extends Identified>(options: SelectionOptions<Detail>) {
  const { canRead, read, keepsShown = false, isEditorFilled, onShow, onError } = options;
  const [selection, setSelection] = useState({
    id: null as string | null,
    detail: null as Detail | null,
    isLoading: false,
  });
  // Read after an `await`, where the state of the render that began it is out of date.
  const latest = useRef(selection);
  const isFilled = useRef(isEditorFilled);
  isFilled.current = isEditorFilled;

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
    if (!keepsShown) show(null);
    const request = { id, detail: latest.current.detail, isLoading: true };
    set(request);
    onError(null);
    try {
      const detail = await read(id);
      if (latest.current === request) show(detail);
    } catch (error) {
      if (latest.current !== request) return;
      set({ ...request, id: keepsShown ? (request.detail?.id ?? null) : id, isLoading: false });
      onError(error);
    }
  }

  function select(id: string) {
    if (id !== latest.current.id) void load(id);
  }

  /** Keeps a selection that the loaded list still holds, or a new record being typed; else takes the first row. */
  function follow(rows: readonly Identified[] | null) {
    if (latest.current.id === null && isFilled.current) return;
    if (!rows || rows.some(({ id }) => id === latest.current.id)) return;
    if (rows[0]) select(rows[0].id);
    else show(null);
  }

  const deselect = useEffectEvent(() => show(null));
  useEffect(() => {
    if (!canRead && selection.id !== null) deselect();
  }, [canRead, selection.id]);

  return { ...selection, show, load, select, follow };
}
