import { type ComponentProps, useEffect, useLayoutEffect, useRef } from "react";
import { useScrollMarker } from "../../hooks/use-scroll-marker.ts";
import { classNames } from "../class-names.ts";
import { scrolledByKeys } from "./scrolled-by-keys.ts";

interface ScrollAreaProps extends ComponentProps<"div"> {
  /** What is shown: another value brings the area back to its top. */
  shown?: string | number;
}

/** Scrolls by itself and, instead of a scroll bar, shows a thin marker while it moves. */
export function ScrollArea({ shown, className, children, ...rest }: ScrollAreaProps) {
  const area = useRef<HTMLDivElement>(null);
  const marker = useScrollMarker();
  const { reset } = marker;
  useEffect(() => scrolledByKeys(area.current), []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another content brings it back to the top
  useLayoutEffect(() => {
    area.current?.scrollTo({ top: 0 });
    reset();
  }, [shown]);

  return (
    <div {...rest} className={classNames("scroll-area", className)}>
      <div ref={area} className="scroll" onScroll={(event) => marker.follow(event.currentTarget)}>
        {children}
      </div>
      <span {...marker.look} />
    </div>
  );
}
