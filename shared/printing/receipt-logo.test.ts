import { expect, test } from "vitest";
import { receiptLogoSrcFromPath } from "./receipt-logo.ts";

test.each([
  ["C:\\Images\\mon logo#1.png", "file:///C:/Images/mon%20logo%231.png"],
  ["\\\\serveur\\logos\\a.png", "file://serveur/logos/a.png"],
  ["/home/shop/é?.png", "file:///home/shop/%C3%A9%3F.png"],
  [" FILE:///logo.png ", "FILE:///logo.png"],
  ["data:image/png;base64,AAAA\nBBBB", "data:image/png;base64,AAAA\nBBBB"],
  ["data:image/svg+xml;base64,AAAA", null],
  ["HTTPS://example.com/logo.png", null],
  ["logo.png", null],
  ["  ", null],
  [null, null],
])("the logo %j is shown from %j", (logoPath, source) => {
  expect(receiptLogoSrcFromPath(logoPath)).toBe(source);
});
