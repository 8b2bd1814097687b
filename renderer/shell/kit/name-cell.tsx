import type { ReactNode } from "react";

interface NameCellProps {
  name: ReactNode;
  /** One quiet line under the name. */
  detail?: ReactNode;
  /** A picture or sign before it. */
  start?: ReactNode;
}

/** What a row is about: a name, and under it what tells it from others. */
export function NameCell({ name, detail, start }: NameCellProps) {
  return (
    <div className="name">
      {start}
      <div>
        <b title={typeof name === "string" ? name : undefined}>{name}</b>
        {detail && <small>{detail}</small>}
      </div>
    </div>
  );
}
