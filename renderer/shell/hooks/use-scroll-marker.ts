import { useEffect, useRef, useState } from "react";

interface ScrollState {
  scrollTop: number;
  scrollHeight: number;
  clientHeight: number;
}

const markerAndMarginsPx = 82;
const hideAfterMs = 760;

/** How far down the marker stands; null where there is next to nothing to scroll. */
export function scrollMarkerOffset({ scrollTop, scrollHeight, clientHeight }: ScrollState): number | null {
  const range = scrollHeight - clientHeight;
  if (range <= 6) return null;
  return Math.round((scrollTop / range) * Math.max(0, clientHeight - markerAndMarginsPx));
}

/** Shows where a column without a scroll bar stands, while it moves: `<span {...marker.look} />` draws it. */
export function useScrollMarker() {
  const [offsetPx, setOffsetPx] = useState(0);
  const [isShown, setShown] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  function follow(area: ScrollState) {
    const offset = scrollMarkerOffset(area);
    setOffsetPx(offset ?? 0);
    setShown(offset !== null);
    clearTimeout(timer.current);
    if (offset !== null) timer.current = setTimeout(() => setShown(false), hideAfterMs);
  }

  function reset() {
    clearTimeout(timer.current);
    setOffsetPx(0);
    setShown(false);
  }

  const look = { className: "scroll-marker", hidden: !isShown, style: { translate: `0 ${offsetPx}px` } };
  return { look, follow, reset };
}
