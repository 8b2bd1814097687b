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

/** Takes every keystroke, and tells the key with which a code may begin and the Enter or Tab with which a scanner ends it. */
export function createBurstDetector({ minCodeLength, maxInterKeyDelayMs }: BurstRules) {
  let burst = "";
  let isTyping = false;
  let lastMs = Number.NEGATIVE_INFINITY;

  function takeEnd(code: string): Place {
    burst = "";
    lastMs = Number.NEGATIVE_INFINITY;
    return !isTyping && code.length >= Math.max(minCodeLength, shortestBurst) ? { kind: "end", code } : null;
  }
  return function placeInBurst({ key, repeat, timeStamp }: Keystroke): Place {
    const isEnd = key === "Enter" || key === "Tab";
    // Scanners hold Shift for capitals, and for digits on a French layout.
    if (!isEnd && key?.length !== 1) return null;
    const gapMs = timeStamp - lastMs;
    const isStalled = !isEnd && !isTyping && burst.length >= shortestBurst && gapMs <= longestStallMs;
    const before = !repeat && (gapMs <= maxInterKeyDelayMs || isStalled) ? burst : "";
    if (isEnd) return takeEnd(before);
    burst = before + key;
    lastMs = timeStamp;
    if (before !== "") return null;
    isTyping = gapMs < restBeforeScanMs;
    return { kind: "start" };
  };
}
