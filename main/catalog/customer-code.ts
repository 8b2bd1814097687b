// The code on a customer's card: it names the shop, counts its customers and ends in four check characters.
import { createHash } from "node:crypto";
import { normalizeSegment, sequenceBlock } from "./reference-segments.ts";

export const defaultCompanyCodeSegment = "TENANT";
export const defaultStoreCodeSegment = "STORE";
export const defaultStoreNamespaceSegment = "LOCAL001";
export const customerCodeCompanyLength = 8;
export const customerCodeStoreLength = 6;
export const customerCodeNamespaceLength = 8;
export const customerCodeChecksumLength = 4;

type Text = string | null | undefined;

export const normalizeCompanyCodeSegment = (value: Text): string =>
  normalizeSegment(value, customerCodeCompanyLength, defaultCompanyCodeSegment);
export const normalizeStoreCodeSegment = (value: Text): string =>
  normalizeSegment(value, customerCodeStoreLength, defaultStoreCodeSegment);

/** Keeps the customers of two shops with the same name and code apart. */
export function customerCodeNamespaceSegment(storeId: Text): string {
  const id = (storeId ?? "").trim();
  if (!id) return defaultStoreNamespaceSegment;
  // 56 bits are more than a number holds exactly.
  const digest = BigInt(`0x${createHash("sha1").update(id).digest("hex").slice(0, 14)}`);
  return base36(digest, customerCodeNamespaceLength);
}

export function customerCodeChecksum(scopeSeed: string, sequence: number): string {
  const seed = scopeSeed
    .trim()
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, "");
  let value = 17;
  for (const character of seed + sequenceBlock(sequence, 0)) {
    value = (value * 31 + character.charCodeAt(0)) % 36 ** customerCodeChecksumLength;
  }
  return base36(value, customerCodeChecksumLength);
}

const base36 = (value: number | bigint, length: number) =>
  value.toString(36).toUpperCase().padStart(length, "0").slice(-length);

export function formatCustomerCode(
  sequence: number,
  { companyName, storeCode, storeId }: { companyName?: Text; storeCode?: Text; storeId?: Text } = {},
): string {
  const scope = [
    normalizeCompanyCodeSegment(companyName),
    normalizeStoreCodeSegment(storeCode),
    customerCodeNamespaceSegment(storeId),
  ];
  return ["CUST", ...scope, sequenceBlock(sequence, 0), customerCodeChecksum(scope.join(""), sequence)].join("-");
}

// Cards of every year stay valid: the oldest held only the number.
const generations = [
  /^CUST-(\d{6,})$/,
  /^CUST-[A-Z0-9]{1,6}-(\d{6,})-[A-Z0-9]{2,3}$/,
  /^CUST-[A-Z0-9]{1,6}-[A-Z0-9]{6}-(\d{6,})-[A-Z0-9]{3}$/,
  /^CUST-[A-Z0-9]{1,8}-[A-Z0-9]{1,6}-[A-Z0-9]{8}-(\d{6,})-[A-Z0-9]{4}$/,
];

/** The customer's number in a code of any generation, or null. */
export function parseCustomerCodeSequence(value: Text): number | null {
  const code = (value ?? "").trim().toUpperCase();
  for (const generation of generations) {
    const digits = generation.exec(code)?.[1];
    if (digits) return Number(digits);
  }
  return null;
}
