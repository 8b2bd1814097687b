interface Span {
  left: number;
  right: number;
}

export interface Place {
  left: number;
  width: number;
}

const marginPx = 12;
const widestPx = 360;
const narrowestPx = 280;
/** In a row this long before its field, the name at the left and the figures at the right leave the middle free. */
const longRowPx = 960;
const letterKeysPx = { narrowest: 600, widest: 1120 };
/** What the narrowest keypad needs beside a form. */
export const keypadRoomPx = narrowestPx + 2 * marginPx;

/**
 * Where the keys for numbers stand across the window: right beside the form if there is room, otherwise at the edge
 * that is farther from the field.
 */
export function placeKeypad(form: Span, field: Span, windowWidth: number): Place {
  const roomLeft = form.left - 2 * marginPx;
  const roomRight = windowWidth - form.right - 2 * marginPx;
  if (roomRight >= narrowestPx) return { left: form.right + marginPx, width: Math.min(roomRight, widestPx) };
  if (roomLeft >= narrowestPx) {
    const width = Math.min(roomLeft, widestPx);
    return { left: form.left - marginPx - width, width };
  }
  const beforeField = field.left - form.left;
  if (beforeField >= longRowPx) return { left: Math.round(form.left + (beforeField - widestPx) / 2), width: widestPx };
  const isFieldAtRight = field.left > windowWidth - field.right;
  return { left: isFieldAtRight ? marginPx : windowWidth - marginPx - widestPx, width: widestPx };
}

/**
 * The letter keys stand left of a side panel, whose button they would cover, or at least left of the button at the foot
 * of a card: it must not come to lie where they were left. Null leaves them in the middle.
 */
export function placeLetterKeys(neighbour: Span): Place | null {
  const width = Math.min(neighbour.left - 2 * marginPx, letterKeysPx.widest);
  return width >= letterKeysPx.narrowest ? { left: neighbour.left - marginPx - width, width } : null;
}
