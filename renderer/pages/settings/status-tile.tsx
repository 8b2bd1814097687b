import type { ReactNode } from "react";
import styles from "./settings.module.css";

interface StatusTileProps {
  label: string;
  state: string;
  /** What the state means, or what to do about it. */
  children?: ReactNode;
}

/** Says in words what the controls beside it have led to. */
export function StatusTile({ label, state, children }: StatusTileProps) {
  return (
    <div className={styles.status}>
      <span className="soft">{label}</span>
      <b>{state}</b>
      {children}
    </div>
  );
}
