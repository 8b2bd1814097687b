// How the credit ledger says in one text by what method, reference and note a customer paid credit back, and how the cash
// day names the deposit of such a payment.
const start = "Règlement crédit client";

interface Settlement {
  method: string;
  reference: string | null;
  note: string | null;
}

export const settlementReason = ({ method, reference, note }: Settlement): string =>
  `${start} (${method})${reference ? ` - ${reference}` : ""}${note ? ` : ${note}` : ""}`;

export const settlementDepositReason = (customerCode: string): string => `${start} ${customerCode}`;
export const isSettlementDeposit = (reason: string): boolean => reason.startsWith(settlementDepositReason(""));

/** Null for any other text, such as the bare note that earlier versions stored. */
export function readSettlementReason(reason: string): { method: string; details: string } | null {
  const { method, details } = pattern.exec(reason)?.groups ?? {};
  return method === undefined || details === undefined ? null : { method, details };
}

const pattern = new RegExp(`^${start} \\((?<method>[A-Z_]+)\\)(?<details>[^]*)$`);
