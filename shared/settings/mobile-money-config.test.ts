/*
 * Checks the image check and the mobile-money document from the outside, through their exported
 * functions. Small builders assemble the few bytes that the image check reads, so the cases need
 * no real pictures. The network cases feed loose objects or JSON text to the normalizer and look
 * at the providers and accounts that come out. Tables at the end of the groups pin down the limits
 * for ids and customer phones.
 */
import { describe, expect, test } from "vitest";
import { imageDataUrlError, maxImageBytes } from "./image-data-url.ts";
import {
  isMobileMoneyProviderId,
  isValidMobileMoneyCustomerPhone,
  mobileMoneyProviderIds,
  normalizeMobileMoneyConfig,
  parseMobileMoneyConfigJson,
} from "./mobile-money-config.ts";

/**
 * Text gives one byte per character and arrays go in as they are, so signatures and numeric fields
 * can be mixed in one call.
 */
const bytes = (...parts: (string | number[])[]) =>
  Uint8Array.from(parts.flatMap((part) => (typeof part === "string" ? [...part].map((c) => c.charCodeAt(0)) : part)));
const url = (type: string, content: Uint8Array) => {
  let text = "";
  // Built one character at a time because the largest case has over half a million bytes, too many
  // to pass as arguments of one call.
  for (const byte of content) text += String.fromCharCode(byte);
  return `data:image/${type};base64,${btoa(text)}`;
};
/**
 * The signature fills bytes 0 to 7, and "IEND" stands eight bytes before the end with four zero
 * bytes after it. At 20 bytes, the smallest size accepted, it sits at 12 to 15.
 */
const png = (size: number) => {
  const content = new Uint8Array(size);
  content.set([137, 80, 78, 71, 13, 10, 26, 10]);
  content.set(bytes("IEND"), size - 8);
  return content;
};
/**
 * Six bytes: the three of the start marker, one filler and the two of the end marker. Cutting off
 * the last byte leaves five, enough for the length check but without the end marker.
 */
const jpeg = bytes([255, 216, 255, 0, 255, 217]);
/**
 * The result has 15 bytes, and the size field must be the length minus 8. So 7 is right and 8 is
 * wrong.
 */
const webp = (size: number) => bytes("RIFF", [size, 0, 0, 0], "WEBP", [1, 2, 3]);

// The largest image and the one a byte larger both encode to 699,052 base64 characters, so only
// the byte count, less the padding, tells them apart. The text of 699,116 characters is one over
// the limit on the whole URL, which is checked before the format.
describe("images", () => {
  test.each([
    ["a PNG", url("png", png(20)), null],
    ["capital letters in front", url("png", png(21)).replace("data:image/png", "DATA:Image/PNG"), null],
    ["a JPEG", url("jpeg", jpeg), null],
    ["a WebP", url("webp", webp(7)), null],
    ["the largest image", url("png", png(maxImageBytes)), null],
    ["one byte more", url("png", png(maxImageBytes + 1)), "TOO_LARGE"],
    ["a text too long to be looked at", "x".repeat(699116), "TOO_LARGE"],
    ["bytes after the PNG's end", url("png", bytes([...png(20)], [0])), "INVALID_FORMAT"],
    ["a JPEG cut short", url("jpeg", jpeg.slice(0, 5)), "INVALID_FORMAT"],
    ["a WebP of another length", url("webp", webp(8)), "INVALID_FORMAT"],
    ["a JPEG called PNG", url("png", jpeg), "INVALID_FORMAT"],
    ["a PNG of 65,535 x 65,535 pixels", url("png", png(40).fill(255, 18, 20).fill(255, 22, 24)), "INVALID_FORMAT"],
    ["the type image/jpg", url("jpg", jpeg), "INVALID_FORMAT"],
    ["a line break", url("png", png(40)).replace("AAAA", "AA\nAA"), "INVALID_FORMAT"],
    ["a missing padding", url("png", png(20)).replace("=", ""), "INVALID_FORMAT"],
    ["no text", 12, "INVALID_FORMAT"],
  ])("%s", (_, value, verdict) => {
    expect(imageDataUrlError(value)).toBe(verdict);
  });
});

/**
 * The default name is the short id, so a case names a network only when the name matters.
 */
const custom = (id: string, name: unknown = id) => ({ id: `custom-${id}`, name, enabled: true, iconDataUrl: null });
const ids = (value: unknown) => normalizeMobileMoneyConfig(value).providers.map(({ id }) => id);

describe("the networks", () => {
  test("the stored default offers the built-in ones, without accounts", () => {
    const config = parseMobileMoneyConfigJson("{}");
    expect(config.providers.map(({ id, enabled }) => [id, enabled])).toEqual(
      mobileMoneyProviderIds.map((id) => [id, true]),
    );
    expect(Object.keys(config.accounts)).toEqual([...mobileMoneyProviderIds]);
    expect(config.accounts["m-pesa"]).toEqual({ merchantNumber: "", merchantPhone: "", qrCodeDataUrl: null });
  });

  // The value 0 is not false itself, so e-Mola stays enabled.
  test("a built-in one keeps its name and logo, and only a plain no disables it", () => {
    const { providers } = normalizeMobileMoneyConfig({
      providers: [
        { id: "m-pesa", name: "Mine", enabled: false, iconDataUrl: url("jpeg", jpeg) },
        { id: "e-mola", enabled: 0 },
      ],
    });
    expect(providers.slice(0, 2)).toEqual([
      { id: "m-pesa", name: "M-Pesa", enabled: false, iconDataUrl: null },
      { id: "e-mola", name: "e-Mola", enabled: true, iconDataUrl: null },
    ]);
  });

  // The blank name gets the first entry refused, yet "Late" takes its first position. Unmentioned
  // networks follow in their built-in order.
  test("they stand in the order of first mention, refused entries included", () => {
    const providers = [custom("aaaaaaaa", " "), custom("bbbbbbbb"), { id: "m-pesa" }, custom("aaaaaaaa", "Late")];
    expect(ids({ providers })).toEqual([
      "custom-aaaaaaaa",
      "custom-bbbbbbbb",
      "m-pesa",
      "m-kesh",
      "e-mola",
      "mtn-momo",
      "airtel-money",
    ]);
  });

  test("names lose control characters, accounts of nobody go, and there are fifty at most", () => {
    // With five built-in networks there is room for 45 others, so the last of these 46 is dropped.
    const many = Array.from({ length: 46 }, (_, index) => custom(`network-${index}`, "a\u0007b"));
    const config = normalizeMobileMoneyConfig({
      providers: many,
      accounts: { nobody: {}, "m-pesa": { merchantPhone: " 84 " } },
    });
    expect(config.providers).toHaveLength(50);
    expect(config.providers[0]?.name).toBe("ab");
    expect(config.accounts["m-pesa"]?.merchantPhone).toBe("84");
    expect(config.accounts).not.toHaveProperty("nobody");
  });

  // The part after "custom-" may have 8 to 80 characters, so 7 and 81 fail on either side.
  test.each([
    ["custom-1234567", false],
    ["custom-12345678", true],
    [`custom-${"a".repeat(80)}`, true],
    [`custom-${"a".repeat(81)}`, false],
    ["custom-ABCDEFGH", false],
    ["m-pesa", true],
  ])("%s is an id: %s", (id, verdict) => {
    expect(isMobileMoneyProviderId(id)).toBe(verdict);
  });
});

// The first number keeps its plus and 12 digits once the punctuation is gone. The last has nine
// good digits but 81 characters with its spaces, and the length is checked before they are
// removed.
test.each([
  ["+258 (84) 123-45.67", true],
  ["12345", false],
  ["1234567890123456", false],
  ["++25884123456", false],
  ["84x123456", false],
  [`841234567${" ".repeat(72)}`, false],
])("the customer's phone %j is valid: %s", (phone, verdict) => {
  expect(isValidMobileMoneyCustomerPhone(phone)).toBe(verdict);
});
