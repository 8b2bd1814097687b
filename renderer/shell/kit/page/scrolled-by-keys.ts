import { focusable } from "../../hooks/use-dialog-focus.ts";

/**
 * The `ref` of an area that may scroll. As long as it does and holds nothing that takes the focus, it takes the focus
 * itself, so that the keys can scroll it.
 */
export function scrolledByKeys(area: HTMLElement | null): (() => void) | undefined {
  if (!area) return;
  const update = () => {
    const takesFocus = area.scrollHeight > area.clientHeight && !area.querySelector(focusable);
    if (takesFocus) area.tabIndex = 0;
    else area.removeAttribute("tabindex");
  };
  const size = new ResizeObserver(update);
  const content = new MutationObserver(update);
  size.observe(area);
  content.observe(area, { childList: true, characterData: true, subtree: true, attributeFilter: ["disabled"] });
  return () => {
    size.disconnect();
    content.disconnect();
  };
}
