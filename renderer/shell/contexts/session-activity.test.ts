/*
 * Runs startActivityReports on a fake clock and counts how often it asks the service. The start
 * itself makes the first report, so the expected counts include that one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startActivityReports } from "./session-activity.ts";

beforeEach(() => void vi.useFakeTimers({ now: new Date("2026-03-01T10:00:00Z") }));
afterEach(() => void vi.useRealTimers());

/**
 * Reads the clock only when called. The table below is built before the fake clock is set, so its
 * answers must work out their dates during the report.
 */
const inMs = (ms: number) => new Date(Date.now() + ms).toISOString();
const minuteMs = 60_000;
const answer = (idleMs: number, absoluteMs: number) => async () => ({
  idleExpiresAt: inMs(idleMs),
  absoluteExpiresAt: inMs(absoluteMs),
});

test("somebody who types all the time is reported every 15 seconds, a window that comes back at once", async () => {
  const report = vi.fn(answer(10 * minuteMs, 60 * minuteMs));
  const { signal } = startActivityReports(report, () => {});
  for (let second = 0; second < 30; second++) {
    await vi.advanceTimersByTimeAsync(1000);
    void signal({ isForced: false });
  }
  // At 0, 15 and 30 seconds. The signals in between only renew the waiting timer, which keeps its
  // end at 15 seconds after the last report.
  expect(report).toHaveBeenCalledTimes(3);
  await vi.advanceTimersByTimeAsync(1000);
  void signal({ isForced: true });
  expect(report).toHaveBeenCalledTimes(4);
});

test("a last touch within the 15 seconds is reported at their end", async () => {
  const report = vi.fn(answer(minuteMs, 60 * minuteMs));
  const { signal } = startActivityReports(report, () => {});
  await vi.advanceTimersByTimeAsync(14_000);
  void signal({ isForced: false });
  await vi.advanceTimersByTimeAsync(1000);
  expect(report).toHaveBeenCalledTimes(2);
  // The second report, at 15 seconds, moved the next one to 75.25 seconds. Had the first
  // deadline's timer survived, a third would have come at 60.25.
  await vi.advanceTimersByTimeAsync(minuteMs);
  expect(report).toHaveBeenCalledTimes(2);
});

test.each([
  ["the earlier deadline", answer(10 * minuteMs, 2 * minuteMs), 2 * minuteMs + 250],
  ["a deadline that has passed", answer(-minuteMs, 60 * minuteMs), 250],
  ["a deadline that can't be read", async () => ({ idleExpiresAt: "?", absoluteExpiresAt: inMs(0) }), minuteMs],
])("asks again after %s", async (_, answers, delayMs) => {
  const report = vi.fn(answers);
  startActivityReports(report, () => {});
  await vi.advanceTimersByTimeAsync(delayMs - 1);
  expect(report).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(report).toHaveBeenCalledTimes(2);
});

test("a computer that wakes after the deadline asks at once", async () => {
  const report = vi.fn(answer(15 * minuteMs, 60 * minuteMs));
  startActivityReports(report, () => {});
  await vi.advanceTimersByTimeAsync(minuteMs);
  // Moves the clock but runs no timer, as sleep does. At 11 minutes the deadline of 15 is still
  // ahead; the second jump passes it, and the next one-second check asks.
  vi.setSystemTime(Date.now() + 10 * minuteMs);
  await vi.advanceTimersByTimeAsync(1000);
  expect(report).toHaveBeenCalledTimes(1);
  vi.setSystemTime(Date.now() + 10 * minuteMs);
  await vi.advanceTimersByTimeAsync(1000);
  expect(report).toHaveBeenCalledTimes(2);
});

test("signals during a report are dropped, and a stopped run says nothing any more", async () => {
  const { promise, reject } = Promise.withResolvers<never>();
  const report = vi.fn(() => promise);
  const onRefused = vi.fn();
  const { signal, stop } = startActivityReports(report, onRefused);
  void signal({ isForced: true });
  expect(report).toHaveBeenCalledTimes(1);
  stop();
  reject(new Error("SESSION_LOCKED: Session verrouillée."));
  // Lets the rejection arrive and would run any timer that stop had left.
  await vi.runAllTimersAsync();
  expect(onRefused).not.toHaveBeenCalled();
  expect(report).toHaveBeenCalledTimes(1);
});
