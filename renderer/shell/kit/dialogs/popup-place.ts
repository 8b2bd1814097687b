/**
 * Turns the anchor's rectangle and the viewport size into a place with either `top` or `bottom`,
 * so the popup's edge nearest the anchor stays fixed whatever its height.
 */
export interface PopupPlace {
  top?: number;
  bottom?: number;
  left: number;
  width: number;
  maxHeight: number;
}

const marginPx = 12;
const gapPx = 6;

/** Below the anchor, or above it where there is clearly more room. */
export function placePopup(
  anchor: { top: number; bottom: number; left: number; width: number },
  viewport: { width: number; height: number },
): PopupPlace {
  const below = viewport.height - anchor.bottom - marginPx - gapPx;
  const above = anchor.top - marginPx - gapPx;
  // With 142 below and 582 above it opens above; from 240 below, it never does.
  const opensAbove = below < 240 && above > below;
  // The viewport limit comes last and beats the minimum: 320 wide gives 296.
  const width = Math.min(Math.max(anchor.width, 360), viewport.width - 2 * marginPx);
  return {
    ...(opensAbove ? { bottom: viewport.height - anchor.top + gapPx } : { top: anchor.bottom + gapPx }),
    left: Math.min(Math.max(anchor.left, marginPx), viewport.width - marginPx - width),
    width,
    maxHeight: Math.min(Math.max(opensAbove ? above : below, 190), 360),
  };
}
