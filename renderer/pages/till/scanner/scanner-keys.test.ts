/*
 * Checks the two sets of rules that tell a scanner's keys from a person's. The first table asks
 * for the decision on a single key in the scan field, given the text that stands there. The second
 * feeds whole sequences of keys to a fresh capture buffer, with a clock that the test moves
 * itself, and looks only at the answer to the last key.
 */
import { describe, expect, test } from "vitest";
import { defaultPeripheralConfig } from "../../../../shared/settings/peripheral-config.ts";
import { createScannerCaptureBuffer, decideScannerKey, type ScannerKey, type ScannerSettings } from "./scanner-keys.ts";

const unmodified = {
  shiftKey: false,
  ctrlKey: false,
  altKey: false,
  metaKey: false,
  repeat: false,
  isComposing: false,
};
const key = (name: string, flags: Partial<ScannerKey> = {}): ScannerKey => ({ key: name, ...unmodified, ...flags });

// Each row holds the key, the field's text, the submit key and the decision. A blank text counts
// as no code: Enter is then swallowed, while Tab may still leave the field. A repeated Tab is
// swallowed even on an empty text, so a Tab held down after a scan does not carry the focus away.
test.each<[ScannerKey, string, ScannerSettings["submitKey"], string]>([
  [key("Enter"), "618", "ENTER_OR_TAB", "submit"],
  [key("Enter", { shiftKey: true }), "618", "ENTER", "submit"],
  [key("Enter"), "618", "TAB", "swallow"],
  [key("Enter"), "  ", "ENTER", "swallow"],
  [key("Enter", { ctrlKey: true }), "618", "ENTER", "swallow"],
  [key("Enter", { repeat: true }), "618", "ENTER", "swallow"],
  [key("Enter", { isComposing: true }), "618", "ENTER", "pass"],
  [key("Tab"), "618", "TAB", "submit"],
  [key("Tab"), "618", "ENTER", "pass"],
  [key("Tab"), " ", "TAB", "pass"],
  [key("Tab", { shiftKey: true }), "618", "TAB", "pass"],
  [key("Tab", { repeat: true }), "", "TAB", "swallow"],
  [key("6"), "618", "ENTER_OR_TAB", "pass"],
])("in the scan field, %j on %j with %s: %s", (event, text, submitKey, decision) => {
  expect(decideScannerKey(event, text, submitKey)).toBe(decision);
});

describe("outside every field", () => {
  /** A number is a pause in milliseconds. Without one, keys follow each other at once, from the time 0. */
  type Input = (string | number | ScannerKey)[];
  // A string is pressed as a plain key, and a number only moves the clock. It returns an empty
  // list, which `flatMap` drops, so the last result belongs to the last key.
  function lastResult(input: Input) {
    // Only the submit key is fixed here. The limits at the edges of the table, 80 ms and three
    // characters, come from the default settings, so a change of those breaks these cases.
    const buffer = createScannerCaptureBuffer({ ...defaultPeripheralConfig.scanner, submitKey: "ENTER" });
    // Starting at 0 matters: a buffer that took the time 0 for "no key yet" would miss the gap
    // after the first key.
    let now = 0;
    const results = input.flatMap((step) => {
      if (typeof step !== "number") return buffer.push(typeof step === "string" ? key(step) : step, now);
      now += step;
      return [];
    });
    return results.at(-1);
  }
  const code = (text: string) => ({ kind: "code", code: text });
  const incomplete = { kind: "rejected", reason: "incomplete" };

  // In "a gap of 81 ms after the time 0", the "1" comes too late after the "6" and marks the input
  // as interrupted. The "1800" would be long enough by itself, yet Enter rejects the whole as
  // incomplete.
  test.each<[string, Input, object]>([
    ["gaps of 80 ms", ["6", 80, "1", 80, "8", 80, "Enter"], code("618")],
    ["capitals through Shift, and a blank", ["Shift", "A", " ", "Shift", "B", "Enter"], code("A B")],
    ["120 characters", [..."7".repeat(120), "Enter"], code("7".repeat(120))],
    ["a code after a refused one", ["6", "Enter", ..."618", "Enter"], code("618")],
    ["a gap of 81 ms after the time 0", ["6", 81, ..."1800", "Enter"], incomplete],
    ["a late Enter", [..."618", 81, "Enter"], incomplete],
    ["two characters", [..."61", "Enter"], incomplete],
    ["121 characters", [..."7".repeat(121), "Enter"], incomplete],
    ["a shortcut in between", [..."618", key("c", { ctrlKey: true }), "0", "Enter"], incomplete],
    ["the wrong end key, even too early", ["6", "Tab"], { kind: "rejected", reason: "suffixMismatch" }],
    ["a character", ["6"], { kind: "swallow" }],
    ["Space on a button", [" "], { kind: "pass" }],
    ["Space on a button, after a stray key", ["6", 81, " "], { kind: "pass" }],
    ["Enter on a button", [key("c", { ctrlKey: true }), "Enter"], { kind: "pass" }],
    ["Enter after Escape", [..."618", "Escape", "Enter"], { kind: "pass" }],
  ])("%s", (_, input, result) => {
    expect(lastResult(input)).toEqual(result);
  });
});
