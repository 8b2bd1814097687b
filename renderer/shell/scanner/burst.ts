export interface BurstRules {
  minCodeLength: number;
  maxInterKeyDelayMs: number;
}

/** The choice of a suggestion arrives as a keystroke without a key. */
type Keystroke = Partial<Pick<KeyboardEvent, "key">> & Pick<KeyboardEvent, "repeat" | "timeStamp">;

/** Fewer keys in quick succession also come from a hand, whatever length the shop's codes have. */
const shortestBurst = 3;

/** Takes every keystroke, and tells the key with which a code may begin and the Enter with which a scanner ends it. */
export function createBurstDetector({ minCodeLength, maxInterKeyDelayMs }: BurstRules) {
  let length = 0;
  let lastMs = 0;
  return function placeInBurst({ key, repeat, timeStamp }: Keystroke): "start" | "end" | null {
    // Scanners hold Shift for capitals, and for digits on a French layout.
    if (key !== "Enter" && key?.length !== 1) return null;
    const lengthBefore = repeat || timeStamp - lastMs > maxInterKeyDelayMs ? 0 : length;
    length = key === "Enter" ? 0 : lengthBefore + 1;
    lastMs = timeStamp;
    if (length === 1) return "start";
    return key === "Enter" && lengthBefore >= Math.max(minCodeLength, shortestBurst) ? "end" : null;
  };
}
