import { beforeAll, expect, test, vi } from "vitest";
import * as warnings from "../../../shared/reports/report-warnings.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { formatShare, reportWarningLabel, varianceTone } from "./report-texts.ts";

/**
 * Returns the key itself, which lets the expected values below be plain keys.
 */
const keyOf: Translate = (key, ..._parameters) => key;

// The stub answers "fr" for whatever is read. The expected "33,3 %" has a decimal comma.
beforeAll(() => void vi.stubGlobal("localStorage", { getItem: () => "fr" }));

test.each([
  [warnings.PROFIT_ESTIMATED_WARNING, "reports.warnings.profitEstimated"],
  [warnings.PROFIT_MIXED_ESTIMATED_WARNING, "reports.warnings.profitMixed"],
  [warnings.CREDIT_SETTLEMENT_WARNING, "reports.warnings.creditSettlement"],
  [warnings.CASH_SESSION_CALENDAR_WARNING, "reports.warnings.cashCalendar"],
  [warnings.RETURN_DISCOUNT_PRECISION_NOTE, "reports.warnings.returnPrecision"],
  ["Un Autre résumé caisse", "Un Autre résumé caisse"],
])("shows the warning %s as %s", (warning, shown) => {
  expect(reportWarningLabel(warning, keyOf)).toBe(shown);
});

test("a share has at most one decimal, and is never negative or undefined", () => {
  // 1 of 3 is 33.33… and is cut to one decimal; 3 of 4 shows that no ",0" is added.
  const shares = [formatShare(1, 3), formatShare(3, 4), formatShare(-1, 4), formatShare(5, 0)];
  expect(shares).toEqual(["33,3 %", "75 %", "0 %", "0 %"]);
});

test("a cash variance is serious beyond 5.00 either way", () => {
  // Amounts are in cents: 500 is still a warning, and -501 is the first step beyond the limit.
  const tones = [null, 0, -300, 500, -501].map(varianceTone);
  expect(tones).toEqual([undefined, "success", "warning", "warning", "danger"]);
});
