/*
 * Draws the top of the panel, a breadcrumb above a title banner, for the empty, viewing and form
 * states alike. The breadcrumb doubles as navigation: the root clears the selection and each
 * category on the path selects itself. The notice about an inactive parent is kept here as well,
 * for the form and the view to share.
 */
import { ChevronRight } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { classNames, Notice, Section } from "../../../shell/kit/index.ts";
import type { CategoryRow } from "../records.ts";
import styles from "./categories.module.css";
import type { CategoryWorkspace } from "./use-category-workspace.ts";

/**
 * `path` must run in order from the root, since the breadcrumb and its tooltip print it as it
 * comes.
 */
interface PanelHeadProps {
  workspace: CategoryWorkspace;
  /** From the root down to the category, or to the parent of a new one. */
  path?: readonly CategoryRow[];
  sign: ReactNode;
  eyebrow?: string;
  title: string;
  description?: string;
  badge?: ReactNode;
  /**
   * Placed below the banner but inside the same section, as the view does with its figures.
   */
  children?: ReactNode;
}

export function PanelHead({
  workspace,
  path = [],
  sign,
  eyebrow,
  title,
  description,
  badge,
  children,
}: PanelHeadProps) {
  const { t } = useI18n();
  // One element is reused between the crumbs; React elements are immutable, so the same one may
  // appear in several places.
  const chevron = <ChevronRight className="icon" />;
  // Without a path only the root is shown. While a category is created, a last crumb that is no
  // button stands for it, because it has no id to select yet.
  return (
    <Section>
      <nav
        className={styles.breadcrumb}
        aria-label={t("categories.breadcrumb.aria")}
        title={path.map(({ name }) => name).join(" / ")}
      >
        <button type="button" className="cut" onClick={workspace.clearSelection}>
          {t("categories.tree.catalogRoot")}
        </button>
        {path.map(({ id, name }) => (
          <Fragment key={id}>
            {chevron}
            <button type="button" className="cut" title={name} onClick={() => workspace.select(id)}>
              {name}
            </button>
          </Fragment>
        ))}
        {workspace.editor.mode === "creating" && (
          <>
            {chevron}
            <span>{t("categories.breadcrumb.new")}</span>
          </>
        )}
      </nav>
      <div className={classNames("banner", styles.title)}>
        {sign}
        <div className="grow">
          {eyebrow && <span className="eyebrow">{eyebrow}</span>}
          <h2>{title}</h2>
          {description && <p className="small soft">{description}</p>}
        </div>
        {badge}
      </div>
      {children}
    </Section>
  );
}

/**
 * `parent` may be any ancestor, not just the direct one: callers pass the first inactive category
 * found from the root down.
 */
export function InactiveParentNotice({ parent }: { parent: CategoryRow | undefined }) {
  const { t } = useI18n();
  // Lets callers render the notice without a condition of their own.
  if (!parent) return null;
  return (
    <Notice tone="warning" slim title={t("categories.detail.inactiveParentTitle")}>
      {t("categories.detail.inactiveParentDescription", { parent: parent.name })}
    </Notice>
  );
}
