/*
 * Pins the exact text of sale, return, purchase, cash session, backup and customer references, and
 * the check digit of internal barcodes. The dated references are all made for one fixed evening,
 * so their date and time digits can be written out. Only the training test touches shared state:
 * it swaps `process.argv` and puts it back.
 */
import { expect, test } from "vitest";
import { buildRuntimeRelaunchArgs } from "../runtime/profile.ts";
import { customerCodeNamespaceSegment, formatCustomerCode, parseCustomerCodeSequence } from "./customer-code.ts";
import { internalBarcode } from "./products/barcode.ts";
import {
  backupFileName,
  cashSessionReference,
  purchaseReference,
  returnReferenceV2,
  saleReferenceDeviceSegment,
  saleReferenceV2,
} from "./references.ts";

/**
 * Month 0 is January. The time is built from local parts, so the results are the same in every
 * time zone, and the small numbers show the zero padding: 20260105-230409.
 */
const evening = new Date(2026, 0, 5, 23, 4, 9);

// Accents and signs are dropped and eight characters kept, so "Épicerie Centrale" gives EPICERIE,
// and ß becomes SS in upper case. Only sales pad digits: store 12 is 012 there and 12 in a return.
// "--" leaves nothing, so the fallbacks step in.
test.each([
  ["Épicerie Centrale", "1", "TV-EPICERIE-01-20260105-000007", "RT-EPICERIE-1-20260105-000007"],
  ["12", "Straße", "TV-012-STRASSE-20260105-000007", "RT-12-STRASSE-20260105-000007"],
  ["--", null, "TV-001-01-20260105-000007", "RT-STORE-REGISTER-20260105-000007"],
])("sales and returns of shop %s, till %s", (storeCode, registerCode, sale, returned) => {
  expect(saleReferenceV2({ storeCode, registerCode, sequence: 7 }, evening)).toBe(sale);
  expect(returnReferenceV2({ storeCode, registerCode, sequence: 7 }, evening)).toBe(returned);
});

test("a day has room for 999999 sales and any number of returns", () => {
  // Numbers below 1 are raised to 1.
  expect(saleReferenceV2({ sequence: -3 }, evening)).toMatch(/-000001$/);
  expect(saleReferenceV2({ sequence: 999_999 }, evening)).toMatch(/-999999$/);
  expect(() => saleReferenceV2({ sequence: 1_000_000 }, evening)).toThrow("exceeds SEQ6 capacity");
  // Padding does not cut, so a return simply grows to seven digits.
  expect(returnReferenceV2({ sequence: 1_000_000 }, evening)).toMatch(/-1000000$/);
});

test("two workstations with the same register code count apart", () => {
  const segment = saleReferenceDeviceSegment("device-1");
  expect(segment).toMatch(/^D[0-9A-F]{12}$/);
  expect(saleReferenceDeviceSegment(" device-1 ")).toBe(segment);
  expect(saleReferenceV2({ deviceId: "device-1", sequence: 1 }, evening)).toContain(`-01${segment}-`);
  const returned = returnReferenceV2({ registerCode: "1", deviceId: "device-1", sequence: 1 }, evening);
  expect(returned).toBe(`RT-STORE-1${segment}-20260105-000001`);
  // Blank ids, ids over 200 characters and ids with a control character such as a line break add
  // no segment.
  for (const unusable of [null, "  ", "x".repeat(201), "a\nb"]) expect(saleReferenceDeviceSegment(unusable)).toBe("");
});

test("a training number shares no more with a real one than its store, register and day", () => {
  const ownArguments = process.argv;
  process.argv = buildRuntimeRelaunchArgs(ownArguments, "training");
  // Both numbers are made while the arguments are swapped, and these are restored before the
  // check, so a failed expectation leaves no training mode behind. 000007 loses its first digit
  // and gets an F after the next two: 00F007.
  const numbers = [saleReferenceV2({ sequence: 7 }, evening), returnReferenceV2({ sequence: 7 }, evening)];
  process.argv = ownArguments;
  expect(numbers).toEqual(["TV-001-01-20260105-00F007", "RT-STORE-REGISTER-20260105-00F007"]);
});

test("orders, cash sessions and backups carry the local time", () => {
  // `randomInt` excludes its upper bound of 10000, so the suffix has four digits and does not
  // start with 0.
  expect(purchaseReference(evening)).toMatch(/^P-20260105-230409-[1-9]\d{3}$/);
  expect(cashSessionReference(evening)).toMatch(/^Z-20260105-230409-[1-9]\d{3}$/);
  expect(backupFileName(evening)).toBe("orvela-pos-backup-20260105-230409.db");
});

test("customer codes name their shop and end in check characters", () => {
  expect(formatCustomerCode(1)).toBe("CUST-TENANT-STORE-LOCAL001-000001-IAB1");
  expect(customerCodeNamespaceSegment(" abc ")).toBe("MHTG86F5");
  // The store id "abc" gives the same segment as " abc " above, so surrounding spaces do not
  // count.
  const code = formatCustomerCode(42, { companyName: "Boulangerie", storeCode: "Centre-ville", storeId: "abc" });
  expect(code).toMatch(/^CUST-BOULANGE-CENTRE-MHTG86F5-000042-[0-9A-Z]{4}$/);
});

test.each([
  [" cust-000042 ", 42],
  ["CUST-SHOP1-000042-AB", 42],
  ["CUST-SHOP1-ABC123-1000042-ABC", 1_000_042],
  ["CUST-TENANT-STORE-LOCAL001-000042-IAB1", 42],
  ["CUST-42", null],
  ["CLIENT-000042", null],
  [null, null],
])("the number in the customer code %s", (code, sequence) => {
  expect(parseCustomerCodeSequence(code)).toBe(sequence);
});

test("internal barcodes pass the scanner's check", () => {
  // A wrong check digit would still pass about one time in ten, so one barcode would prove little.
  for (let round = 0; round < 50; round++) {
    const barcode = internalBarcode();
    expect(barcode).toMatch(/^\d{12}$/);
    // Digits weigh 3 and 1 in turn, starting with 3. For 123456789012 that is 26 × 3 + 22 = 100,
    // which passes.
    const sum = [...barcode].reduce((total, digit, index) => total + Number(digit) * (index % 2 === 0 ? 3 : 1), 0);
    expect(sum % 10).toBe(0);
  }
});
