import type { ReactNode } from "react";
import { classNames } from "../class-names.ts";
import { cssVariables } from "../css-variables.ts";

/** Colours a value that needs a look; "soft" is for a word in the place of a number. */
export type FigureTone = "success" | "warning" | "danger" | "soft";

const toneClasses = { success: "good", warning: "watch", danger: "due", soft: "soft" } as const;

interface FiguresProps {
  /** How many stand in a row; three by default. */
  across?: number;
  /** Gives each the same width. */
  even?: boolean;
  className?: string;
  children: ReactNode;
}

/** A strip of `Figure` above a list or inside a card, with lines between them. */
export function Figures({ across, even, className, children }: FiguresProps) {
  return (
    <dl className={classNames("figures", even && "even", className)} style={cssVariables({ across })}>
      {children}
    </dl>
  );
}

interface FigureProps {
  label: ReactNode;
  /** One line under the value. */
  detail?: ReactNode;
  tone?: FigureTone;
  children: ReactNode;
}

/** One value of `Figures` or of an `Outcome`. */
export function Figure({ label, detail, tone, children }: FigureProps) {
  return (
    <div>
      <dt>{label}</dt>
      <dd className={tone && toneClasses[tone]}>{children}</dd>
      {detail && <dd>{detail}</dd>}
    </div>
  );
}

interface OutcomeProps {
  tone?: "success" | "warning" | "danger";
  /** Each value takes the width that it needs, instead of an equal share. */
  fit?: boolean;
  className?: string;
  children: ReactNode;
}

/** What a typed value will lead to, as `Figure`s between the field and the button. It is there from the start. */
export function Outcome({ tone, fit, className, children }: OutcomeProps) {
  return (
    <dl className={classNames("outcome", tone, fit && "fit", className)} aria-live="polite">
      {children}
    </dl>
  );
}

/** Amounts that add up, as `LedgerLine`s read downwards. */
export function Ledger({ className, children }: { className?: string; children: ReactNode }) {
  return <dl className={classNames("ledger", className)}>{children}</dl>;
}

interface LedgerLineProps extends Omit<FigureProps, "detail"> {
  /** What the other lines come to; "large" where the page is about it. */
  sum?: boolean | "large";
}

export function LedgerLine({ label, sum, tone, children }: LedgerLineProps) {
  return (
    <div className={classNames(sum && "sum", sum === "large" && "large") || undefined}>
      <dt>{label}</dt>
      <dd className={tone && toneClasses[tone]}>{children}</dd>
    </div>
  );
}
