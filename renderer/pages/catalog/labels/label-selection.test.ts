/*
 * Runs the selection reducer through a table of cases. Each starts from the same three entries,
 * applies one action, and compares the resulting queue and the key of the entry that previewItem
 * then shows.
 */
import { expect, test } from "vitest";
import { type LabelAction, type LabelQueueItem, labelSelectionReducer, previewItem } from "./label-selection.ts";

/**
 * The cast covers the missing fields. The reducer reads only key and quantity, so these are
 * enough.
 */
const item = (key: string, quantity = 1) => ({ key, quantity }) as LabelQueueItem;
/**
 * The 5 makes a lost quantity visible: the entry would come out as b1 instead of b5.
 */
const queue = [item("a"), item("b", 5), item("c")];

// The columns are title, preview key before, action, queue after and key shown after.
test.each<[string, string, LabelAction, string, string]>([
  ["removing the previewed entry shows the next", "b", { type: "remove", key: "b" }, "a1 c1", "c"],
  ["removing the last entry shows the new last", "c", { type: "toggle", target: item("c") }, "a1 b5", "b"],
  ["removing another entry keeps the preview", "c", { type: "remove", key: "a" }, "b5 c1", "c"],
  ["a new entry goes last and is shown", "a", { type: "toggle", target: item("d") }, "a1 b5 c1 d1", "d"],
  ["a scanned entry that is queued stays", "a", { type: "add", target: item("b") }, "a1 b5 c1", "b"],
  ["choosing a queued entry keeps its quantity", "a", { type: "replace", target: item("b") }, "b5", "b"],
  ["single selection keeps the previewed entry", "b", { type: "retain-preview" }, "b5", "b"],
  ["the preview wraps forwards", "c", { type: "move-preview", direction: 1 }, "a1 b5 c1", "a"],
  ["a key that has left counts as the first", "gone", { type: "move-preview", direction: -1 }, "a1 b5 c1", "c"],
  ["an entry that is not queued is not previewed", "b", { type: "preview", key: "d" }, "a1 b5 c1", "b"],
])("%s", (_name, previewKey, action, entries, shown) => {
  const after = labelSelectionReducer({ queue, previewKey }, action);
  expect(after.queue.map(({ key, quantity }) => key + quantity).join(" ")).toBe(entries);
  expect(previewItem(after)?.key).toBe(shown);
});
