// Tells a scanner's keys from those of a hand by the pauses between them.

/**
 * So many keystrokes in a row come from a scanner, the Enter or Tab at their end included, if no pause between them is
 * longer. Looser figures would take what a quick hand types.
 */
const scannerRuns = [
  { keystrokes: 9, longestPauseMs: 80 },
  { keystrokes: 4, longestPauseMs: 45 },
];
/** The radio of a scanner may stop in the middle of a code. */
const longestStallMs = 500;
/** The till takes no longer ones either. */
const longestCode = 120;

/** The choice of a suggestion arrives as a key event without a key. */
type KeyPress = Partial<Pick<KeyboardEvent, "key">> & Pick<KeyboardEvent, "repeat" | "timeStamp">;

interface Keystroke<Landing> {
  key: string;
  timeMs: number;
  landing: Landing;
}

export interface Scan<Landing> {
  code: string;
  /** Where each key of the code has landed. */
  landings: readonly Landing[];
}

/** The keystrokes of the scan that ends at this time, or none. */
function findScan<Landing>(strokes: readonly Keystroke<Landing>[], endMs: number): readonly Keystroke<Landing>[] {
  const pauseAfter = (index: number) =>
    Math.round((strokes[index + 1]?.timeMs ?? endMs) - (strokes[index]?.timeMs ?? 0));
  for (const { keystrokes, longestPauseMs } of scannerRuns) {
    const start = strokes.findLastIndex((_, index) => pauseAfter(index) > longestPauseMs) + 1;
    if (strokes.length - start < keystrokes - 1) continue;
    // What the scanner has sent before its radio stopped is a run of its own.
    const before = strokes.slice(0, start);
    return [...findScan(before, before.at(-1)?.timeMs ?? 0), ...strokes.slice(start)];
  }
  return [];
}

export const endsCode = ({ key }: Pick<KeyPress, "key">): boolean => key === "Enter" || key === "Tab";

export function createScanDetector<Landing>() {
  /** The last ones, without a longer pause between them than that of a radio. */
  let strokes: readonly Keystroke<Landing>[] = [];
  const pauseBefore = ({ timeStamp }: KeyPress) => timeStamp - (strokes.at(-1)?.timeMs ?? Number.NEGATIVE_INFINITY);

  /** Takes every key, and gives the scan that an Enter or Tab ends. */
  function take(press: KeyPress, landing: Landing): Scan<Landing> | null {
    const { key, repeat, timeStamp: timeMs } = press;
    const isEnd = endsCode(press);
    // Scanners hold Shift for capitals, and for digits on a French layout.
    if (!key || (!isEnd && key.length !== 1)) return null;
    const scan = isEnd ? findScan(strokes, timeMs) : [];
    // A key that is held comes from a hand.
    const before = isEnd || repeat || pauseBefore(press) > longestStallMs ? [] : strokes;
    strokes = isEnd || repeat ? [] : [...before, { key, timeMs, landing }].slice(-longestCode);
    if (scan.length === 0) return null;
    return { code: scan.map((stroke) => stroke.key).join(""), landings: scan.map((stroke) => stroke.landing) };
  }
  /** Whether this key follows the last one as quickly as in a code. */
  const isWithinCode = (press: KeyPress): boolean =>
    scannerRuns.some(({ longestPauseMs }) => pauseBefore(press) <= longestPauseMs);
  return { take, isWithinCode };
}
