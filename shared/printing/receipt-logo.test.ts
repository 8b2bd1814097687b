/*
 * Checks which logo paths become a source that a receipt may embed, and when the preview shows the
 * store's fixed address instead.
 */
import { expect, test } from "vitest";
import { previewLogoSrc, receiptLogoSrcFromPath, storeLogoAddress } from "./receipt-logo.ts";

// Backslashes turn into slashes first, so a network share keeps its two leading slashes and its
// server becomes the URL's host.
test.each([
  ["C:\\Images\\mon logo#1.png", "file:///C:/Images/mon%20logo%231.png"],
  ["\\\\serveur\\logos\\a.png", "file://serveur/logos/a.png"],
  ["/home/shop/é?.png", "file:///home/shop/%C3%A9%3F.png"],
  [" FILE:///logo.png ", "FILE:///logo.png"],
  ["data:image/png;base64,iVBORw0K\nGgo=", "data:image/png;base64,iVBORw0K\nGgo="],
  ["data:image/png;base64,Qk0AAAAA", null],
  ["data:image/svg+xml;base64,AAAA", null],
  ["HTTPS://example.com/logo.png", null],
  ["logo.png", null],
  ["  ", null],
  [null, null],
])("the logo %j is shown from %j", (logoPath, source) => {
  expect(receiptLogoSrcFromPath(logoPath)).toBe(source);
});

// The first path matches only because it is trimmed before the comparison; an inline image needs
// no saved path.
test.each([
  ["/logo.png ", "/logo.png", storeLogoAddress],
  ["/other.png", "/logo.png", null],
  [null, "/logo.png", null],
  ["https://example.com/logo.png", "https://example.com/logo.png", null],
  ["data:image/png;base64,iVBORw0KGgo=", null, "data:image/png;base64,iVBORw0KGgo="],
])("the preview of %j, with %j saved, shows %j", (logoPath, savedLogoPath, source) => {
  expect(previewLogoSrc(logoPath, savedLogoPath)).toBe(source);
});
