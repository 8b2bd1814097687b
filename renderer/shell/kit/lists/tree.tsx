import type { ReactNode } from "react";

/** A long list of check boxes in `TreeGroup`s, all open. Its search sticks to the top of what scrolls around it. */
export function Tree({ search, children }: { search: ReactNode; children: ReactNode }) {
  return (
    <div>
      <div className="tree-search" data-results-below>
        {search}
      </div>
      <div className="tree">{children}</div>
    </div>
  );
}

export function TreeGroup({
  heading,
  count,
  children,
}: {
  heading: ReactNode;
  count?: ReactNode;
  children: ReactNode;
}) {
  return (
    <section>
      <header>
        <h3>{heading}</h3>
        <span>{count}</span>
      </header>
      <ul>{children}</ul>
    </section>
  );
}

interface LeafProps {
  label: ReactNode;
  /** One quiet line under the label, such as its key. */
  detail?: ReactNode;
  /** A badge at the right; it stays grey until the row is ticked. */
  mark?: ReactNode;
  title?: string;
  /** Depends on the first row of its group, and is indented under it. */
  child?: boolean;
  checked: boolean;
  disabled?: boolean;
  onCheck: (checked: boolean) => void;
}

/** One row of a `TreeGroup`, pressed as a whole. */
export function Leaf({ label, detail, mark, title, child, checked, disabled, onCheck }: LeafProps) {
  return (
    <li className={child ? "child" : undefined}>
      <label className="leaf" title={title}>
        <input
          type="checkbox"
          checked={checked}
          disabled={disabled}
          onChange={(event) => onCheck(event.target.checked)}
        />
        <span>
          <b>{label}</b>
          {detail && <small>{detail}</small>}
        </span>
        {mark}
      </label>
    </li>
  );
}
