import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";
import type { Icon } from "./icon.ts";

interface FactsProps {
  /** "even" gives each fact the same width; "quiet" and "large" change the size of the values. */
  look?: "even" | "quiet" | "large" | "even quiet" | "even large";
  className?: string;
  children: ReactNode;
}

/** A row of `Fact`. */
export function Facts({ look, className, children }: FactsProps) {
  return <dl className={classNames("facts", look, className)}>{children}</dl>;
}

/** A label over its value. */
export function Fact({ label, children, title }: { label: ReactNode; children: ReactNode; title?: string }) {
  return (
    <div title={title}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

interface MetricProps {
  label: ReactNode;
  icon?: Icon;
  /** One line under the value, such as what it counts. */
  detail?: ReactNode;
  /** Colours the value where it needs a look. */
  tone?: "success" | "warning" | "danger";
  children: ReactNode;
}

/** A key figure in a card of its own; several stand in `Metrics`. */
export function Metric({ label, icon: MetricIcon, detail, tone, children }: MetricProps) {
  return (
    <section className={classNames("card metric", tone)}>
      <span>
        {MetricIcon && <MetricIcon className="icon" />}
        {label}
      </span>
      <b>{children}</b>
      {detail && <small>{detail}</small>}
    </section>
  );
}

export function Metrics({ className, children }: { className?: string; children: ReactNode }) {
  return <div className={classNames("metrics", className)}>{children}</div>;
}
