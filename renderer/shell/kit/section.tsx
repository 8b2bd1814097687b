import type { ComponentProps, ElementType, ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { cssVariables } from "./css-variables.ts";

interface SectionProps extends ComponentProps<"section"> {
  as?: ElementType;
  /** Such as "Étape 2", where the sections are the steps of one task; their parent then has the class "steps". */
  step?: ReactNode;
  /** Names the subject quietly, over the heading or in its place. */
  eyebrow?: ReactNode;
  heading?: ReactNode;
  /** One line under the heading. */
  description?: ReactNode;
  /** At the right of the heading: a badge, a remark, a small button. */
  actions?: ReactNode;
}

/** One subject inside a flush card or a dialog: a line above it, never a second card. */
export function Section({
  as: Element = "section",
  step,
  eyebrow,
  heading,
  description,
  actions,
  className,
  children,
  ...rest
}: SectionProps) {
  return (
    <Element {...rest} className={classNames("section", className)}>
      {(eyebrow || heading || actions) && (
        <header>
          {step && <Step>{step}</Step>}
          <div>
            {eyebrow && <span className="eyebrow">{eyebrow}</span>}
            {heading && <h3>{heading}</h3>}
            {description && <p>{description}</p>}
          </div>
          {actions && <div className="row push">{actions}</div>}
        </header>
      )}
      {children}
    </Element>
  );
}

/** Two sections side by side; `shares` says how they divide the width. */
export function Sections({ shares = [1, 1], children }: { shares?: readonly number[]; children: ReactNode }) {
  const columns = shares.map((share) => `minmax(0, ${share}fr)`).join(" ");
  return (
    <div className="sections" style={cssVariables({ columns })}>
      {children}
    </div>
  );
}

/** The number of a step, before its heading. */
export function Step({ children }: { children: ReactNode }) {
  return <span className="step">{children}</span>;
}
