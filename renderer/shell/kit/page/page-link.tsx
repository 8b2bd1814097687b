import type { ComponentProps } from "react";
import { useLinkClickHandler } from "react-router";

/**
 * Leads to a page of the application. It has no address that the browser would show at the edge of the window, or open
 * in another one.
 */
export function PageLink({ to, state, onClick, ...rest }: ComponentProps<"button"> & { to: string; state?: unknown }) {
  const follow = useLinkClickHandler<HTMLButtonElement>(to, { state });
  return (
    // biome-ignore lint/a11y/useSemanticElements: an <a> would need the address
    <button
      type="button"
      role="link"
      {...rest}
      onClick={(event) => {
        onClick?.(event);
        follow(event);
      }}
    />
  );
}
