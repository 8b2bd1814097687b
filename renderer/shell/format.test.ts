/*
 * Checks the texts that the shell shows for amounts, percentages, dates, counts, initials and
 * image sources. The language comes from a stubbed `localStorage` that is emptied before each
 * test, so a test that stores none gets the French forms.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { dateOnly, dateTime, formatCounts, localImageSrc, money, percentFromBps, userInitials } from "./format.ts";
import { languageStorageKey } from "./language.ts";

const storage = new Map<string, string>();
vi.stubGlobal("localStorage", { getItem: (key: string) => storage.get(key) ?? null });
beforeEach(() => storage.clear());

/**
 * `Intl` separates groups and signs with no-break blanks; turning them into plain ones lets the
 * expected texts be typed normally.
 */
const plain = (text: string) => text.replace(/[\u00a0\u202f]/g, " ");

// 151040 leaves 40 after division by 100, so even XOF shows decimals; 151000 leaves nothing and
// XOF drops them, while EUR keeps its two.
test.each([
  [151040, "XOF", "1 510,40 F CFA"],
  [151000, "XOF", "1 510 F CFA"],
  [-40, "XOF", "-0,40 F CFA"],
  [151000, "EUR", "1 510,00 €"],
  [151040, "TND", "1 510,400 TND"],
])("an amount hides no cents: %i %s", (cents, currency, text) => {
  expect(plain(money(cents, currency))).toBe(text);
});

describe("amounts and dates follow the language of the workstation", () => {
  test.each([
    ["fr", "1 234,50 €", "12,50 %", "1 mars 2026"],
    ["en", "€1,234.50", "12.50 %", "1 Mar 2026"],
    ["de", "1 234,50 €", "12,50 %", "1 mars 2026"],
  ])("%s", (language, amount, percent, day) => {
    // Setting the language here is enough, because the locale is read at each call. German has no
    // texts of its own and gets the French forms.
    storage.set(languageStorageKey, language);
    expect(plain(money(123450, "EUR"))).toBe(amount);
    expect(percentFromBps(1250)).toBe(percent);
    expect(dateOnly("2026-03-01")).toBe(day);
  });

  test("a currency without cents shows none", () => {
    expect(plain(money(1888000, "XOF"))).toBe("18 880 F CFA");
  });

  test("a count in a text has its thousands grouped, a version has not", () => {
    storage.set(languageStorageKey, "en");
    // Grouping needs both a listed name and a number: "1250" is a string and `version` is not a
    // listed name.
    expect(formatCounts({ count: 3865, total: "1250", version: 1204 })).toEqual({
      count: "3,865",
      total: "1250",
      version: 1204,
    });
  });

  test("damaged values are shown, not thrown", () => {
    expect(plain(money(1250, "??"))).toBe("12,50");
    expect([dateTime(""), dateOnly("demain")]).toEqual(["-", "-"]);
  });
});

test.each([
  ["Awa Kossou", "AK"],
  ["  élodie  de  Souza ", "ÉD"],
  ["caissier", "C"],
])("%s is shown as %s", (name, initials) => {
  // Only the first two words count, so "Souza" adds no letter, and blanks around the name add no
  // empty word.
  expect(userInitials(name)).toBe(initials);
});

test.each([
  [null, null],
  ["   ", null],
  [" HTTPS://shop.example/a.png ", "HTTPS://shop.example/a.png"],
  ["data:image/png;base64,iVBORw0KGgo=", "data:image/png;base64,iVBORw0KGgo="],
  ["data:image/png;base64,Qk0AAAAA", null],
  ["data:image/svg+xml,%3Csvg/%3E", null],
  ["data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAWdgAAFnY", null],
  ["C:\\Mes images\\riz.png", "orvela-pos-image://local/C%3A%2FMes%20images%2Friz.png"],
])("localImageSrc(%j)", (path, source) => {
  // Backslashes become slashes before the path is encoded, hence %2F and no %5C. A web address is
  // trimmed but keeps its capitals.
  expect(localImageSrc(path)).toBe(source);
});
