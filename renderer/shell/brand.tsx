import type { ReactNode } from "react";
import styles from "./brand.module.css";
import { classNames, type Icon } from "./kit/index.ts";

interface BrandProps {
  icon: Icon;
  /** For the head of a card that stands alone in the window. */
  large?: boolean;
  /** Stands at the right edge. */
  badge?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A mark beside two lines of text. The mark is amber in the training profile. */
export function Brand({ icon: MarkIcon, large, badge, className, children }: BrandProps) {
  return (
    <div className={classNames(styles.brand, large && styles.large, className)}>
      <span className={styles.mark}>
        <MarkIcon className="icon" />
      </span>
      <div className={styles.names}>{children}</div>
      {badge}
    </div>
  );
}
