/*
 * Checks the rows of keys for numbers and letters as plain strings, so that a whole keyboard can
 * be compared at a glance. One helper turns keys into what they type, the other into what they
 * show.
 */
import { expect, test } from "vitest";
import { alphaRows, type Key, numericRows } from "./keys.ts";

const labels = { clear: "Effacer", space: "Espace", shift: "Maj", shiftActive: "MAJ" };
/**
 * A key without a value appears as its action in angle brackets, such as <close>.
 */
const written = (rows: Key[][]) => rows.map((row) => row.map((key) => key.value ?? `<${key.action}>`).join(""));
const shown = (rows: Key[][]) => rows.map((row) => row.map((key) => key.label).join(" "));

test("keys for numbers", () => {
  // The first three rows are skipped, as the modes are compared by their last two.
  const lastRows = (["numeric", "integer", "phone"] as const).map((mode) =>
    written(numericRows(mode, labels)).slice(3),
  );
  expect(lastRows).toEqual([
    ["0,.<backspace>", "<clear><close>"],
    ["0<backspace>", "<clear><close>"],
    ["+0<backspace>", "<clear><close>"],
  ]);
});

test("letters show in capitals and write small, or capitals after shift", () => {
  expect(shown(alphaRows(false, false, "text", "AZERTY", labels))).toEqual([
    "A Z E R T Y U I O P",
    "Q S D F G H J K L M",
    "Maj W X C V B N ⌫",
    "123 , Espace . ✓",
  ]);
  // Index 2 is the row with shift.
  expect(written(alphaRows(false, false, "password", "QWERTY", labels))[2]).toBe("<shift>zxcvbnm<backspace>");
  // A layout name that is not known has to give the QWERTY letters.
  expect(written(alphaRows(true, false, "text", "unknown", labels))[0]).toBe("QWERTYUIOP");
});

test("symbols, addresses and codes", () => {
  expect(written(alphaRows(false, true, "text", "QWERTY", labels))).toEqual([
    "1234567890",
    "@#$%&*()/\\",
    "<letters>-_'\":<backspace>",
    ",. <close>",
  ]);
  // Shift is on here, and yet an address must be written small.
  expect(written(alphaRows(true, true, "email", "AZERTY", labels))).toEqual([
    "1234567890",
    "azertyuiop",
    "qsdfghjklm",
    "@wxcvbn<backspace>",
    "-_..com<close>",
  ]);
  // The reverse for codes: capitals without shift.
  expect(written(alphaRows(false, false, "code", "AZERTY", labels)).slice(3)).toEqual([
    "WXCVBN",
    "-_/.:#<backspace>",
    "<clear> <close>",
  ]);
});
