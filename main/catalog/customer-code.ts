// The code on a customer's card: a segment for the shop, a sequence number and four check characters.
import { createHash } from "node:crypto";
import { normalizeSegment, sequenceBlock } from "./reference-segments.ts";

type Text = string | null | undefined;

/** Keeps the customers of two shops with the same name and code apart. */
export function customerCodeNamespaceSegment(storeId: Text): string {
  const id = (storeId ?? "").trim();
  if (!id) return "LOCAL001";
  // A JavaScript number cannot hold 56 bits exactly.
  return base36(BigInt(`0x${createHash("sha1").update(id).digest("hex").slice(0, 14)}`), 8);
}

function checkCharacters(text: string): string {
  let value = 17;
  for (const character of text) value = (value * 31 + character.charCodeAt(0)) % 36 ** 4;
  return base36(value, 4);
}

const base36 = (value: number | bigint, length: number) =>
  value.toString(36).toUpperCase().padStart(length, "0").slice(-length);

export function formatCustomerCode(
  sequence: number,
  { companyName, storeCode, storeId }: { companyName?: Text; storeCode?: Text; storeId?: Text } = {},
): string {
  const segments = [
    normalizeSegment(companyName, 8, "TENANT"),
    normalizeSegment(storeCode, 6, "STORE"),
    customerCodeNamespaceSegment(storeId),
    sequenceBlock(sequence, 0),
  ];
  return ["CUST", ...segments, checkCharacters(segments.join(""))].join("-");
}

// All earlier code formats stay valid. The oldest held only the number.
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
