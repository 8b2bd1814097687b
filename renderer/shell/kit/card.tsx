import type { ComponentProps, ElementType, ReactNode } from "react";
import { classNames } from "./class-names.ts";

interface CardProps extends Omit<ComponentProps<"section">, "title"> {
  as?: ElementType;
  density?: "comfortable" | "compact" | "spacious";
  tone?: "default" | "subtle" | "elevated";
  /** Its table, records or sections reach its edges. */
  flush?: boolean;
  /** A coloured edge that repeats the state which the card tells. */
  edge?: "neutral" | "success" | "warning" | "danger";
  /** What the heading is a part of, over it. */
  eyebrow?: ReactNode;
  heading?: ReactNode;
  /** One line under the heading. */
  description?: ReactNode;
  actions?: ReactNode;
}

/** One subject. */
export function Card({
  as: Element = "section",
  density,
  tone,
  flush,
  edge,
  eyebrow,
  heading,
  description,
  actions,
  className,
  children,
  ...rest
}: CardProps) {
  return (
    <Element
      {...rest}
      className={classNames("card", density, tone, flush && "flush", edge && `edged ${edge}`, className)}
    >
      {(heading || description || actions) && (
        <header>
          <div>
            {eyebrow && <span className="eyebrow">{eyebrow}</span>}
            {heading && <h2>{heading}</h2>}
            {description && <p>{description}</p>}
          </div>
          {actions && <div className="row">{actions}</div>}
        </header>
      )}
      {children}
    </Element>
  );
}

/** A titled section of a page. */
export function Panel({ title, ...rest }: Omit<CardProps, "as" | "heading"> & { title?: ReactNode }) {
  return <Card heading={title} {...rest} />;
}
