import type { ReactNode } from "react";
import { classNames } from "../class-names.ts";
import { cssVariables } from "../css-variables.ts";
import type { Icon } from "../icon.ts";

interface FactsProps {
  /** "even" gives each fact the same width; "quiet" and "large" change the size of the values. */
  look?: "even" | "quiet" | "large" | "even quiet" | "even large";
  /** Stands them in columns, this many to a row. */
  across?: number;
  /** Less room between them, where many share a row. */
  close?: boolean;
  /** Long texts take several lines instead of being cut. */
  wraps?: boolean;
  className?: string;
  children: ReactNode;
}

/** A row of `Fact`. */
export function Facts({ look, across, close, wraps, className, children }: FactsProps) {
  return (
    <dl
      className={classNames(
        "facts",
        look,
        across !== undefined && "grid",
        close && "close",
        wraps && "wraps",
        className,
      )}
      style={cssVariables({ across })}
    >
      {children}
    </dl>
  );
}

interface FactProps {
  label: ReactNode;
  title?: string;
  /** Takes two columns, where the facts stand in columns. */
  double?: boolean;
  /** Takes the whole row, where the facts stand in columns. */
  wide?: boolean;
  /** For a value that is of no use when it is cut. */
  minWidthPx?: number;
  children: ReactNode;
}

/** A label over its value. */
export function Fact({ label, title, double, wide, minWidthPx, children }: FactProps) {
  return (
    <div
      title={title}
      className={classNames(double && "double", wide && "wide") || undefined}
      style={{ minWidth: minWidthPx }}
    >
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

interface MetricProps {
  label: ReactNode;
  icon?: Icon;
  /** A badge at the end of the label. */
  mark?: ReactNode;
  /** One line under the value, such as what it counts. */
  detail?: ReactNode;
  /** Colours the value where it needs a look. */
  tone?: "success" | "warning" | "danger";
  children: ReactNode;
}

/** A key figure in a card of its own; several stand in `Metrics`. */
export function Metric({ label, icon: MetricIcon, mark, detail, tone, children }: MetricProps) {
  return (
    <section className={classNames("card metric", tone)}>
      <span>
        {MetricIcon && <MetricIcon className="icon" />}
        {label}
        {mark}
      </span>
      <div>
        <b>{children}</b>
      </div>
      {detail && <small>{detail}</small>}
    </section>
  );
}

interface MetricsProps {
  /** Five to a row instead of four. */
  five?: boolean;
  /** Length of the longest amount without its currency, so that all five are drawn in one size. */
  characters?: number;
  className?: string;
  children: ReactNode;
}

export function Metrics({ five, characters, className, children }: MetricsProps) {
  return (
    <div className={classNames("metrics", five && "five", className)} style={cssVariables({ characters })}>
      {children}
    </div>
  );
}
