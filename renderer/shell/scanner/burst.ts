// Tells a scanner's keys from those of a hand by the pauses between them.

/**
 * So many keystrokes in a row, the Enter or Tab at their end included, come from a scanner if no pause between them is
 * longer than this. Looser figures would take what a quick hand types.
 */
const scannerRuns = [
  { keystrokes: 9, longestPauseMs: 80 },
  { keystrokes: 4, longestPauseMs: 45 },
];
export const longestScannerPauseMs = Math.max(...scannerRuns.map(({ longestPauseMs }) => longestPauseMs));
/** For which the radio of a scanner may stop in the middle of a code. */
const longestStallMs = 500;

/** The choice of a suggestion arrives as a key event without a key. */
type KeyPress = Partial<Pick<KeyboardEvent, "key">> & Pick<KeyboardEvent, "repeat" | "timeStamp">;

interface Keystroke<Landing> {
  key: string;
  /** Since the key before. */
  pauseMs: number;
  /** Where it has landed. */
  landing: Landing;
}

export interface Scan<Landing> {
  code: string;
  keys: readonly Keystroke<Landing>[];
  /** The keys of the half second before: a hand's, or the first ones of a scanner whose radio has stopped. */
  before: readonly Keystroke<Landing>[];
}

export const textOf = (strokes: readonly Keystroke<unknown>[]): string => strokes.map(({ key }) => key).join("");

/** The keystrokes of a scanner at the end of these. */
function findScanned<Landing>(strokes: readonly Keystroke<Landing>[]): readonly Keystroke<Landing>[] {
  for (const { keystrokes, longestPauseMs } of scannerRuns) {
    const start = Math.max(
      0,
      strokes.findLastIndex(({ pauseMs }) => pauseMs > longestPauseMs),
    );
    // Its radio may have stopped: what is a run by itself before the pause belongs to the same code.
    if (strokes.length - start >= keystrokes) return [...findScanned(strokes.slice(0, start)), ...strokes.slice(start)];
  }
  return [];
}

export const endsCode = ({ key }: Pick<KeyPress, "key">): boolean => key === "Enter" || key === "Tab";

export function createScanDetector<Landing>() {
  /** The last ones, without a longer pause between them than that of a radio. */
  let strokes: readonly Keystroke<Landing>[] = [];
  let lastMs = Number.NEGATIVE_INFINITY;
  /** In whole milliseconds: the browser rounds the times. */
  const pauseBefore = ({ timeStamp }: KeyPress) => Math.round(timeStamp - lastMs);

  /** Takes every key, and gives the scan that an Enter or Tab ends. */
  function take(press: KeyPress, landing: Landing): Scan<Landing> | null {
    const { key, repeat, timeStamp } = press;
    // No scanner takes a key back.
    if (key === "Backspace") strokes = [];
    // Scanners hold Shift for capitals, and for digits on a French layout.
    if (!key || (key.length !== 1 && !endsCode(press))) return null;
    const pauseMs = pauseBefore(press);
    lastMs = endsCode(press) ? Number.NEGATIVE_INFINITY : timeStamp;
    // A key that is held comes from a hand.
    const recent = pauseMs > longestStallMs ? [] : strokes;
    strokes = repeat ? [] : [...recent, { key, pauseMs, landing }];
    if (!endsCode(press)) return null;
    const keys = findScanned(strokes).slice(0, -1);
    const before = strokes.slice(0, -1 - keys.length);
    strokes = [];
    return keys.length === 0 ? null : { code: textOf(keys), keys, before };
  }
  /** Whether this key follows the last one as quickly as within a code. */
  const followsAtOnce = (press: KeyPress): boolean =>
    scannerRuns.some(({ longestPauseMs }) => pauseBefore(press) <= longestPauseMs);
  return { take, followsAtOnce };
}
