import type { ReactNode } from "react";

export interface HeadProps {
  /** Names the subject quietly, over the heading or in its place. */
  eyebrow?: ReactNode;
  heading?: ReactNode;
  /** One line under the heading. */
  description?: ReactNode;
  /** At the right: a badge, a remark, a small button. */
  actions?: ReactNode;
}

/** The head of a card or a section; nothing when it has nothing to say. The children stand before its texts. */
export function Head({
  level: Heading,
  eyebrow,
  heading,
  description,
  actions,
  children,
}: HeadProps & { level: "h2" | "h3"; children?: ReactNode }) {
  if (!eyebrow && !heading && !description && !actions) return null;
  return (
    <header>
      {children}
      <div>
        {eyebrow && <span className="eyebrow">{eyebrow}</span>}
        {heading && <Heading>{heading}</Heading>}
        {description && <p>{description}</p>}
      </div>
      {actions && <div className="row push">{actions}</div>}
    </header>
  );
}
