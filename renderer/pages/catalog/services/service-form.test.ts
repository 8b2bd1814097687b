/*
 * Checks what the service form sends, what it refuses and which image files are admitted. The
 * translator returns its key, so refusals are compared by key and not by wording.
 */
import { expect, test } from "vitest";
import type { Translate } from "../../../../shared/translations/index.ts";
import { NO_TAX_TREATMENT } from "../product-form/tax-treatment.ts";
import { emptyForm, imageFault, readServiceForm, type ServiceForm, unassignedSection } from "./service-form.ts";

const t = ((key: string) => key) as Translate;
const stored = { id: "cut", sku: "COUPE", barcode: "4006381333931", taxable: true, taxCategoryId: "old" };
const filled = { ...emptyForm, name: " Coupe ", price: "10", taxTreatment: NO_TAX_TREATMENT };
/**
 * Applies one change to an otherwise valid form. No tax categories are on offer, so a named one is
 * refused while taxes are on.
 */
const read = (change: Partial<ServiceForm>, isEnabled = true, service: typeof stored | null = null) =>
  readServiceForm({ ...filled, ...change }, service, { options: [], isEnabled }, t);

// Grouping spaces and a decimal comma are accepted. The last price is the largest signed 32-bit
// number of cents.
test.each([
  ["1 012,5 ", 101_250],
  ["0", 0],
  ["21474836.47", 2_147_483_647],
])("reads the price %j", (price, cents) => expect(read({ price }).salePriceCents).toBe(cents));

// The first row has two faults and expects the name's, which fixes the order of the checks.
test.each<[Partial<ServiceForm>, string]>([
  [{ name: " ", price: "x" }, "services.nameRequired"],
  [{ price: "" }, "services.invalidPrice"],
  [{ price: "1.0000" }, "services.invalidPrice"],
  [{ price: "21474836.48" }, "services.invalidPrice"],
  [{ taxTreatment: "old" }, "products.validation.taxTreatmentRequired"],
])("refuses %j", (change, text) => expect(() => read(change)).toThrow(text));

test("keeps the stored codes, and the stored tax fields while taxes are off", () => {
  expect(read({ sectionId: unassignedSection }, false, stored)).toMatchObject({ ...stored, sectionId: null });
  expect(read({}, true, stored)).toMatchObject({ taxable: false, taxCategoryId: null, sectionId: null });
});

// The limit is 5 × 1024 × 1024 bytes and is itself still admitted.
test.each([
  ["image/png", 5_242_880, null],
  ["image/png", 5_242_881, "services.imageTooLarge"],
  ["image/bmp", 10, "services.imageInvalid"],
])("judges a file of type %s and %i bytes", (type, size, fault) => expect(imageFault({ type, size })).toBe(fault));
