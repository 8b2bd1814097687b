import { checkDigit } from "../../../shared/catalog/check-digit.ts";

export interface BurstRules {
  minCodeLength: number;
  maxInterKeyDelayMs: number;
}

/** The choice of a suggestion arrives as a keystroke without a key. */
type Keystroke = Partial<Pick<KeyboardEvent, "key">> & Pick<KeyboardEvent, "repeat" | "timeStamp">;

type Place = { kind: "start" } | { kind: "end"; code: string } | null;

/** Fewer keys in quick succession also come from a hand, whatever length the shop's codes have. */
const shortestBurst = 3;
/** Within a word, a hand is now and then as fast as a scanner. Before it pulls the trigger, it rests. */
const restBeforeScanMs = 250;
/** The radio of a scanner may stop in the middle of a code. */
const longestStallMs = 500;
/** Some scanners are no faster than a hand. Only the check digit of a barcode tells them apart. */
const slowestKeyMs = 120;

/** Amounts and phone numbers have fewer digits. */
const isBarcode = (text: string) => /^\d{12,14}$/.test(text) && text.endsWith(String(checkDigit(text.slice(0, -1))));

/** Takes every keystroke, and tells the key with which a code may begin and the Enter or Tab with which a scanner ends it. */
export function createBurstDetector({ minCodeLength, maxInterKeyDelayMs }: BurstRules) {
  let burst = "";
  let slowKeys = 0;
  let isTyping = false;
  let lastMs = Number.NEGATIVE_INFINITY;

  /** A scanner stalls now and then. A hand only begins a word as fast as that. */
  const isFast = () => slowKeys * 5 <= burst.length;

  function takeEnd(code: string, isSlow: boolean): Place {
    const isLongEnough = code.length >= Math.max(minCodeLength, shortestBurst);
    const isScan = !isTyping && isLongEnough && ((!isSlow && isFast()) || isBarcode(code));
    burst = "";
    lastMs = Number.NEGATIVE_INFINITY;
    return isScan ? { kind: "end", code } : null;
  }
  return function placeInBurst({ key, repeat, timeStamp }: Keystroke): Place {
    const isEnd = key === "Enter" || key === "Tab";
    // Scanners hold Shift for capitals, and for digits on a French layout.
    if (!isEnd && key?.length !== 1) return null;
    const gapMs = timeStamp - lastMs;
    const isSlow = gapMs > maxInterKeyDelayMs;
    const isStalled = !isEnd && !isTyping && burst.length >= shortestBurst && isFast() && gapMs <= longestStallMs;
    const before = !repeat && (!isSlow || gapMs <= slowestKeyMs || isStalled) ? burst : "";
    if (isEnd) return takeEnd(before, isSlow);
    if (isSlow) slowKeys++;
    burst = before + key;
    lastMs = timeStamp;
    if (before !== "") return null;
    slowKeys = 0;
    isTyping = gapMs < restBeforeScanMs;
    return { kind: "start" };
  };
}
