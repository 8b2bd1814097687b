// Tells a scanner's keys from those of a hand by the pauses between them.
import { checkDigit } from "../../../shared/catalog/check-digit.ts";
import { clamp } from "../../../shared/pricing/amounts.ts";

export interface ScanRules {
  minCodeLength: number;
  maxInterKeyDelayMs: number;
  /** Whether hands type there, too. */
  isField: boolean;
}

/** The choice of a suggestion arrives as a keystroke without a key. */
type Keystroke = Partial<Pick<KeyboardEvent, "key">> & Pick<KeyboardEvent, "repeat" | "timeStamp">;

interface Stroke<Moment> {
  key: string;
  /** Since the key before. */
  pauseMs: number;
  moment: Moment;
}
type Strokes = readonly Stroke<unknown>[];

export interface Scan<Moment> {
  code: string;
  /** What was given with each key of the code. */
  moments: readonly Moment[];
  /** False where a hand has pressed Enter, after a scanner that sends none. */
  isEnded: boolean;
}

/** Fewer keys in quick succession also come from a hand, whatever length the shop's codes have. */
const shortestCode = 3;
/** Within typing, three can also be the end of a word. */
const shortestWithinTyping = 4;
/** The till takes no longer ones either. */
const longestCode = 120;
/** Within a word, a hand is now and then as fast as a slow scanner. Before it pulls the trigger, it rests. */
const restBeforeScanMs = 250;
/** A hand presses two keys almost at once, but not several in a row. */
export const quickMs = 45;
/** Some scanners are no faster than a hand. Only the check digit of a barcode tells them apart. */
const slowestKeyMs = 120;
/** The radio of a scanner may stop in the middle of a code. */
export const longestStallMs = 500;

const hasCheckDigit = (text: string) =>
  /^(\d{8}|\d{12,14})$/.test(text) && text.endsWith(String(checkDigit(text.slice(0, -1))));
/** Amounts and phone numbers have fewer digits. */
const isLongBarcode = (text: string) => text.length > 8 && hasCheckDigit(text);

/** A hand types short numbers, such as its PIN, and words as fast as a slow scanner. */
const isOftenTyped = (text: string) => /^(\d{1,7}|\p{L}+)$/u.test(text);

/** A keyboard can have a key for two or three zeros. */
const isOfZeros = (text: string) => /^0{1,9}$/.test(text);

const textOf = (strokes: Strokes) => strokes.map(({ key }) => key).join("");
const pausesWithin = (strokes: Strokes) => strokes.slice(1).map(({ pauseMs }) => pauseMs);
const usualPauseMs = (strokes: Strokes) =>
  pausesWithin(strokes).toSorted((a, b) => a - b)[(strokes.length - 1) >> 1] ?? 0;
const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);
const isAfterRest = (strokes: Strokes) => (strokes[0]?.pauseMs ?? 0) >= restBeforeScanMs;

/** Whether one scanner, which has only stalled, can have typed the keys on both sides of a pause. */
const isOneScanner = (before: Strokes, after: Strokes) =>
  before.length >= shortestCode && usualPauseMs(before) <= Math.max(quickMs, 1.5 * usualPauseMs(after));

function isScan(
  strokes: Strokes,
  endPauseMs: number,
  { minCodeLength, maxInterKeyDelayMs, isField }: ScanRules,
): boolean {
  const code = textOf(strokes);
  if (code.length < minCodeLength || isOfZeros(code)) return false;
  // A scanner is late now and then. A hand only begins a word as fast as that.
  const latePauses = pausesWithin(strokes).filter((pauseMs) => pauseMs > maxInterKeyDelayMs);
  const isFast = endPauseMs <= maxInterKeyDelayMs && latePauses.length * 5 <= code.length;
  if (!isFast && !isLongBarcode(code)) return false;

  const longestMs = Math.max(slowestKeyMs, maxInterKeyDelayMs);
  const isStall = (pauseMs: number, index: number) =>
    pauseMs > longestMs && isOneScanner(strokes.slice(0, index + 1), strokes.slice(index + 1));
  const pauses = [...pausesWithin(strokes).filter((pauseMs, index) => !isStall(pauseMs, index)), endPauseMs];
  if (Math.max(...pauses) > longestMs) return false;
  const isQuick = isFast && sum(pauses) <= quickMs * pauses.length;
  if (!isAfterRest(strokes)) return isQuick && code.length >= shortestWithinTyping;
  return isQuick || isLongBarcode(code) || !(isField && isOftenTyped(code));
}

/**
 * Whether a hand has typed the keys before a pause, and a scanner those after it. Where nothing else was typed before, a
 * scanner that begins slowly is more likely.
 */
function isTypedBefore(before: Strokes, code: Strokes): boolean {
  const usualMs = usualPauseMs(code);
  const isFirst = (before[0]?.pauseMs ?? 0) > longestStallMs;
  const isUnlikely = hasCheckDigit(textOf([...before, ...code])) || (isFirst && !hasCheckDigit(textOf(code)));
  const longestMs = Math.max(isUnlikely ? clamp(4 * usualMs, 40, 80) : 30, 1.5 * usualMs);
  // A scanner needs more time to release Shift after a capital.
  const times = /\p{Lu}$/u.test(textOf(before)) ? 2 : 1;
  return (code[0]?.pauseMs ?? 0) > times * longestMs && !isOneScanner(before, code);
}

function withoutTyped<Moment>(strokes: Stroke<Moment>[]): Stroke<Moment>[] {
  for (let start = 1; start <= strokes.length - shortestWithinTyping; start++) {
    const code = strokes.slice(start);
    if (isTypedBefore(strokes.slice(0, start), code)) return withoutTyped(code);
  }
  return strokes;
}

function findCode<Moment>(strokes: readonly Stroke<Moment>[], endPauseMs: number, rules: ScanRules) {
  for (let start = 0; start <= strokes.length - shortestCode; start++) {
    const found = strokes.slice(start);
    if (isScan(found, endPauseMs, rules)) return withoutTyped(found);
  }
  return null;
}

/** For a scanner that sends neither Enter nor Tab. Nothing else tells its codes from a hand's. */
const rulesWithoutEnd: ScanRules = { minCodeLength: shortestWithinTyping, maxInterKeyDelayMs: quickMs, isField: true };

const scanOf = <Moment>(strokes: readonly Stroke<Moment>[] | null, isEnded: boolean): Scan<Moment> | null =>
  strokes && { code: textOf(strokes), moments: strokes.map(({ moment }) => moment), isEnded };

/** Takes every keystroke. What was typed before a scan is no part of its code. */
export function createScanDetector<Moment>() {
  /** The last keys, without a longer pause between them. */
  let strokes: Stroke<Moment>[] = [];
  let lastMs = Number.NEGATIVE_INFINITY;

  /** Gives the scan that the last keys are, once nothing more has followed them. */
  function takeUnended(): Scan<Moment> | null {
    const scan = scanOf(findCode(strokes, 0, rulesWithoutEnd), false);
    if (scan) strokes = [];
    return scan;
  }
  /** Gives the scan before this Enter or Tab. */
  function take({ key, repeat, timeStamp }: Keystroke, moment: Moment, rules: ScanRules): Scan<Moment> | null {
    const isEnd = key === "Enter" || key === "Tab";
    // Scanners hold Shift for capitals, and for digits on a French layout.
    if (!key || (!isEnd && key.length !== 1)) return null;
    const pauseMs = timeStamp - lastMs;
    lastMs = isEnd ? Number.NEGATIVE_INFINITY : timeStamp;
    const scan = isEnd ? (scanOf(findCode(strokes, pauseMs, rules), true) ?? takeUnended()) : null;
    // A key that is held comes from a hand.
    if (isEnd || repeat || pauseMs > longestStallMs) strokes = [];
    if (!isEnd && !repeat) strokes = [...strokes, { key, pauseMs, moment }].slice(-longestCode);
    return scan;
  }
  /** By itself, a blank presses a button or ticks a box. Within a code it is only a part of it. */
  function isBlankOfCode({ maxInterKeyDelayMs }: ScanRules): boolean {
    const last = strokes.at(-1);
    return last?.key === " " && last.pauseMs <= maxInterKeyDelayMs && textOf(strokes).trim() !== "";
  }
  return { take, takeUnended, isBlankOfCode };
}
