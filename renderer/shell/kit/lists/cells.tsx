import type { ReactNode } from "react";

interface NameCellProps {
  name: ReactNode;
  /** One quiet line under the name. */
  detail?: ReactNode;
  /** An image or icon before it. */
  start?: ReactNode;
  /** A badge at the end of the cell. */
  end?: ReactNode;
}

/** What a row is about: a name, and under it what tells it from others. */
export function NameCell({ name, detail, start, end }: NameCellProps) {
  return (
    <div className="name">
      {start}
      <div>
        <b title={typeof name === "string" ? name : undefined}>{name}</b>
        {detail && <small>{detail}</small>}
      </div>
      {end && <span className="push">{end}</span>}
    </div>
  );
}

/** A reference such as a ticket number. Without room it loses its beginning, because its end tells it from others. */
export function Reference({ children, title = children }: { children: string; title?: string }) {
  return (
    <span className="cut-start" title={title}>
      <bdi>{children}</bdi>
    </span>
  );
}

/**
 * A product with its variant, as in "T-shirt - Bleu / M". Without room the product loses its end, because the variant
 * tells it from others.
 */
export function ItemName({ children }: { children: string }) {
  const variantStart = children.lastIndexOf(" - ");
  const end = variantStart < 0 ? children.length : variantStart;
  return (
    <span className="item-name" title={children}>
      <span>{children.slice(0, end)}</span>
      <span>{children.slice(end)}</span>
    </span>
  );
}

/** Three or more small buttons that every row has: they lose their frames. */
export function RowActions({ children }: { children: ReactNode }) {
  return <div className="actions">{children}</div>;
}

/** The quiet second value of a pair; nothing without one. */
export function Below({ children }: { children: ReactNode }) {
  if (children === undefined || children === null || children === false || children === "") return null;
  return (
    <span className="below" title={typeof children === "string" ? children : undefined}>
      {children}
    </span>
  );
}

interface RowCheckProps {
  label: string;
  checked: boolean;
  onCheck: (checked: boolean) => void;
}

/** The check box that selects a row, or all rows from the head. A finger may land anywhere in its cell. */
export function RowCheck({ label, checked, onCheck }: RowCheckProps) {
  return (
    <label className="row-check">
      <input type="checkbox" aria-label={label} checked={checked} onChange={(event) => onCheck(event.target.checked)} />
    </label>
  );
}
