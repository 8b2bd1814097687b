/*
 * Checks that issues from the service reach the cashier as English sentences, using the real
 * translations.
 */
import { expect, test, vi } from "vitest";
import {
  alreadyReturnedIssue,
  cashDayRequiredIssue,
  quantityExceededIssue,
  returnIssues,
} from "../../../shared/returns/return-issues.ts";
import { translate } from "../../../shared/translations/index.ts";
import { previewIssueMessage } from "./return-messages.ts";

// Imports are evaluated before this line, so the stub is there for the calls in the tests but not
// while modules load.
vi.stubGlobal("document", { documentElement: { lang: "en" } });

// "$&" in the product name stands for the whole match in a replacement string of `String.replace`;
// the name has to come out unchanged.
test.each([
  [returnIssues.noItem, "No item selected."],
  [cashDayRequiredIssue, "Open the cash day before you make a return."],
  [alreadyReturnedIssue, "This sale has already been fully returned."],
  [quantityExceededIssue("Riz $&"), "No more of Riz $& can be returned."],
])("what keeps a return from being made is said in the language of the screen: %s", (issue, text) => {
  expect(previewIssueMessage(issue, (key, ...parameters) => translate("en", key, ...parameters))).toBe(text);
});
