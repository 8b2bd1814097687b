// Tests make a sale and then look for it under "today", so the shop's day must not end during a run.

/**
 * Near midnight, moves the run to a time zone in which it is about noon, and noon in UTC is the same day. Services and
 * browsers inherit the zone.
 */
export default function keepAwayFromMidnight(): void {
  const now = new Date();
  if (now.getHours() >= 1 && now.getHours() < 23) return;
  // These zones count westwards: Etc/GMT+3 is three hours behind UTC.
  const hoursBehind = Math.max(now.getUTCHours() - 12, -11);
  process.env.TZ = `Etc/GMT${hoursBehind < 0 ? "" : "+"}${hoursBehind}`;
}
