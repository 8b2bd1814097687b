import type { ComponentProps, ElementType, ReactNode } from "react";
import { classNames } from "../class-names.ts";
import { cssVariables } from "../css-variables.ts";
import { Head, type HeadProps } from "./head.tsx";

interface SectionProps extends HeadProps, ComponentProps<"section"> {
  as?: ElementType;
  /** Such as "Étape 2", where the sections are the steps of one task; their parent then has the class "steps". */
  step?: ReactNode;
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
      <Head level="h3" {...{ eyebrow, heading, description, actions }}>
        {step && <Step>{step}</Step>}
      </Head>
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
