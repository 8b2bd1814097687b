import type { ComponentProps, ElementType, ReactNode } from "react";
import { classNames } from "../class-names.ts";
import { Head, type HeadProps } from "./head.tsx";

interface CardProps extends HeadProps, Omit<ComponentProps<"section">, "title"> {
  as?: ElementType;
  density?: "comfortable" | "compact" | "spacious";
  tone?: "default" | "subtle" | "elevated";
  /** Its table, records or sections reach its edges. */
  flush?: boolean;
  /** A coloured edge that repeats the state which the card tells. */
  edge?: "neutral" | "success" | "warning" | "danger";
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
      <Head level="h2" {...{ eyebrow, heading, description, actions }} />
      {children}
    </Element>
  );
}

/** A titled section of a page. */
export function Panel({ title, ...rest }: Omit<CardProps, "as" | "heading"> & { title?: ReactNode }) {
  return <Card heading={title} {...rest} />;
}
