export interface ScrollState {
  scrollTop: number;
  scrollHeight: number;
  clientHeight: number;
}

const markerAndMarginsPx = 82;

/** How far down the marker stands; null where there is next to nothing to scroll. */
export function scrollMarkerOffset({ scrollTop, scrollHeight, clientHeight }: ScrollState): number | null {
  const range = scrollHeight - clientHeight;
  if (range <= 6) return null;
  return Math.round((scrollTop / range) * Math.max(0, clientHeight - markerAndMarginsPx));
}
