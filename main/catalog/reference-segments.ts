// Turns names and codes into segments of a printed reference: letters A to Z and digits, without accents.

export function normalizeSegment(value: string | null | undefined, length: number, fallback: string): string {
  const plain = (value ?? "").normalize("NFKD").toUpperCase();
  return plain.replace(/[^A-Z0-9]/g, "").slice(0, length) || fallback;
}

/** Local date of the till, as yyyyMMdd. */
export function compactDate(date: Date): string {
  return `${date.getFullYear()}`.padStart(4, "0") + twoDigits(date.getMonth() + 1) + twoDigits(date.getDate());
}

/** Local date and time of the till, as yyyyMMdd-HHmmss. */
export function compactDateTime(date: Date): string {
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join("");
  return `${compactDate(date)}-${time}`;
}

const twoDigits = (value: number) => `${value}`.padStart(2, "0");

/** Pads the number to six digits. A longer number is not cut. */
export const sequenceBlock = (sequence: number, lowest: number): string =>
  `${Math.max(lowest, sequence)}`.padStart(6, "0");
