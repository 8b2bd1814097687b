/*
 * Checks the texts themselves and the functions that look them up. The first test walks the whole
 * tree for faults in wording, so a new text is covered without a test of its own. The others pin
 * down the lookup by dotted key, the fall back to French, the filling of parameters and the
 * translation of words that were stored in French. Only the last test changes a global, and it
 * restores it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import {
  dictionaries,
  interpolate,
  localeForLanguage,
  readPath,
  type StoredKey,
  storedKey,
  translate,
  translateStoredWords,
} from "./index.ts";
import { flatten } from "./text.ts";
import { texts } from "./texts/index.ts";

/**
 * Sorted, because a translation may name its parameters in another order than the French text.
 * Duplicates stay in, so that the caller can find them.
 */
function placeholders(text: string): string[] {
  return (text.match(/\{\w+\}/g) ?? []).sort();
}

test("texts are whole in each language and ask for the French parameters", () => {
  // Collects the faulty entries instead of stopping at the first, so a failure prints each key
  // with its texts.
  const faults = flatten(texts).filter(([, text]) => {
    const french = placeholders(text[0]);
    return text.some((version) => {
      const asked = placeholders(version);
      // With the whole placeholders taken out, any brace left belongs to a broken one: "{max
      // caracteres" keeps its "{".
      const strayBrace = /[{}]/.test(version.replace(/\{\w+\}/g, ""));
      // The set is smaller than the list when a placeholder occurs twice: "{min} to {min}" gives 1
      // < 2.
      return !version.trim() || strayBrace || new Set(asked).size < asked.length || asked.join() !== french.join();
    });
  });
  expect(faults).toEqual([]);
});

test("each language has its dictionary", () => {
  const found = Object.values(dictionaries).map((dictionary) => readPath(dictionary, "common.actions.save"));
  expect(found).toEqual(["Enregistrer", "Save", "Guardar"]);
  // A key that stops at a branch has no text, and neither has one that reaches members every
  // object inherits, such as `constructor`.
  expect(readPath(dictionaries.fr, "common.actions")).toBeUndefined();
  expect(readPath(dictionaries.fr, "constructor.name")).toBeUndefined();
});

test("a language that is not exactly known reads as French", () => {
  expect(translate("en", "common.actions.save")).toBe("Save");
  // The match is exact: a region, capitals or a space before the code are enough to give French.
  for (const language of ["en-US", "EN", " en", undefined, 1]) {
    expect(translate(language, "common.actions.save")).toBe("Enregistrer");
  }
  expect([localeForLanguage("de"), localeForLanguage("pt")]).toEqual(["fr", "pt-PT"]);
});

test.each([
  "receiptDocument",
  "common.actions.save.label",
  "common.actions.save.0",
  "common.actions.save.length",
  "common..save",
  "constructor.name",
  "__proto__.toString",
  "",
])("the key %j has no text and shows itself", (key) => {
  // The cast lets keys through that the type would refuse, as a key built from stored data could
  // be.
  expect(translate("pt", key as StoredKey)).toBe(key);
});

test("parameters are filled in once, as they are", () => {
  expect(translate("en", "tables.pagination.page", { page: 2, totalPages: 5 })).toBe("Page 2 / 5");
  expect(translate("pt", "tables.pagination.range", { from: 1, to: 20, total: 45 })).toBe("1-20 de 45");

  const text = "{from}-{to} / {total}";
  expect(interpolate(text)).toBe(text);
  // The {to} that comes in through `from` is not filled again, and "$&" stays as it is, although
  // `String.replace` gives it a meaning in a replacement string.
  expect(interpolate(text, { from: "{to}", to: "$&", total: 1234.5 })).toBe("{to}-$& / 1234.5");
  // Zero and the empty string are values and go in; null counts as missing and leaves the
  // placeholder.
  expect(interpolate(text, { from: 0, to: "", total: null })).toBe("0- / {total}");
  expect(interpolate("{constructor}", {})).toBe("{constructor}");
});

test("a stored value without a text of its own reads as the given other one", () => {
  expect(translate("fr", storedKey("common.status", "paid", "unknown"))).toBe("Payé");
  // "archived" has no text under `common.status`, so the third argument, "unknown", picks the one
  // shown. Without it, the next line gets the key itself.
  expect(translate("fr", storedKey("common.status", "archived", "unknown"))).toBe("Inconnu");
  expect(translate("fr", storedKey("common.status", "archived"))).toBe("common.status.archived");
});

test.each([
  ["Caisse principale", "Main register"],
  ["Boutique école", "Training shop"],
  ["Vente TV-MAIN-CAISSE-20261226-000001", "Sale TV-MAIN-CAISSE-20261226-000001"],
  ["Vente POS", "Sale POS"],
  ["Ouverture automatique après la vente TV-MAIN-1.", "Opened automatically after sale TV-MAIN-1."],
  ["Rôle système CASHIER", "System role"],
  ["Annulation vente TV-1: Client\nparti", "Sale TV-1 cancelled: Client\nparti"],
  ["Règlement crédit client CUST-MAIN-000042", "Credit payment by customer CUST-MAIN-000042"],
  ["Règlement crédit client (MOBILE_MONEY) - MP24", "Customer credit payment (Mobile Money) - MP24"],
  ["Vente au marché", "Vente au marché"],
  ["Caisse principale 2", "Caisse principale 2"],
  ["Enregistrer", "Enregistrer"],
])("what is stored as %j reads as %j in English", (stored, english) => {
  expect(translateStoredWords("en", stored)).toBe(english);
  // French leaves the stored words alone, except for the code of the payment method.
  expect(translateStoredWords("fr", stored)).toBe(stored.replace("MOBILE_MONEY", "Mobile Money"));
});

test.each([
  ["Win32", "Default Windows printer"],
  ["Linux x86_64", "Default Linux printer"],
])("on %s the texts about printers name that system", (platform, text) => {
  vi.stubGlobal("navigator", { platform });
  // Registered before the check, so the real `navigator` comes back even when the check fails.
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(translate("en", "settings.devices.systemDefault")).toBe(text);
});
