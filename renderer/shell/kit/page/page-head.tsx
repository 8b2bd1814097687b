import type { ReactNode, Ref } from "react";

interface PageHeadProps {
  /** What the page is a part of, over its title. */
  eyebrow?: ReactNode;
  title: ReactNode;
  /** At most one line. */
  description?: ReactNode;
  /** Beside the title, such as a badge. */
  mark?: ReactNode;
  /** Before the title, such as the way back. */
  start?: ReactNode;
  /** Lets the title take the focus, where a page takes the place of another without a change of route. */
  titleRef?: Ref<HTMLHeadingElement>;
  /** At the right: the primary action, or the period. */
  children?: ReactNode;
}

export function PageHead({ eyebrow, title, description, mark, start, titleRef, children }: PageHeadProps) {
  return (
    <header className="page-head">
      <div>
        {eyebrow && <span className="eyebrow">{eyebrow}</span>}
        <div className="row">
          {start}
          <h1 ref={titleRef} tabIndex={titleRef ? -1 : undefined}>
            {title}
          </h1>
          {mark}
        </div>
        {description && <p>{description}</p>}
      </div>
      {children && <div className="row push">{children}</div>}
    </header>
  );
}

/** At the bottom edge of a page with unsaved changes: what is pending, then Cancel and Save. */
export function ActionBar({ title, detail, children }: { title: ReactNode; detail?: ReactNode; children: ReactNode }) {
  return (
    <footer className="action-bar">
      <div>
        <b>{title}</b>
        {detail && <p className="small soft">{detail}</p>}
      </div>
      <div className="row push">{children}</div>
    </footer>
  );
}
