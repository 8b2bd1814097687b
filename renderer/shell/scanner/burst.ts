export interface BurstRules {
  minCodeLength: number;
  maxInterKeyDelayMs: number;
}

type Keystroke = Pick<KeyboardEvent, "key" | "repeat" | "timeStamp">;

/** Fewer keys in quick succession also come from a hand, whatever length the shop's codes have. */
const shortestBurst = 3;

/** Takes every keystroke, and answers whether it is the Enter with which a scanner ends its code. */
export function createBurstDetector({ minCodeLength, maxInterKeyDelayMs }: BurstRules) {
  let length = 0;
  let lastMs = 0;
  return function endsBurst({ key, repeat, timeStamp }: Keystroke): boolean {
    // Scanners hold Shift for capitals, and for digits on a French layout.
    if (key !== "Enter" && key.length !== 1) return false;
    const lengthBefore = repeat || timeStamp - lastMs > maxInterKeyDelayMs ? 0 : length;
    length = key === "Enter" ? 0 : lengthBefore + 1;
    lastMs = timeStamp;
    return key === "Enter" && lengthBefore >= Math.max(minCodeLength, shortestBurst);
  };
}
