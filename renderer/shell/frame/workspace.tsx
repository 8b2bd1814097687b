import { type ReactNode, type UIEvent, useEffect, useRef } from "react";
import { useLocation } from "react-router";
import { useScrollMarker } from "../hooks/use-scroll-marker.ts";
import { classNames } from "../kit/index.ts";
import styles from "./frame.module.css";

/** Where the page stands. The long pages of the sales history show a thin marker instead of a scroll bar. */
export function Workspace({ hasStack, children }: { hasStack: boolean; children: ReactNode }) {
  const { pathname } = useLocation();
  const hasMarker = `${pathname}/`.startsWith("/sales/history/");
  const marker = useScrollMarker();

  // biome-ignore lint/correctness/useExhaustiveDependencies: each page starts at its top
  useEffect(marker.reset, [pathname]);

  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next Tab leads into the page that the menu has opened
  useEffect(() => {
    if (box.current && document.querySelector("[data-sidebar] :focus-visible")) focusOnce(box.current);
  }, [pathname]);

  function followPage(event: UIEvent) {
    const area = event.target as Element;
    if (hasMarker && area.matches(".page")) marker.follow(area);
  }
  return (
    <div
      ref={box}
      className={classNames(styles.workspace, hasStack && styles.withStack, hasMarker && styles.withMarker)}
      onScrollCapture={followPage}
    >
      {children}
      <span {...marker.look} />
    </div>
  );
}

/** Later presses beside its controls leave the focus free. */
function focusOnce(box: HTMLElement): void {
  box.tabIndex = -1;
  box.focus({ preventScroll: true });
  box.addEventListener("blur", () => box.removeAttribute("tabindex"), { once: true });
}
