// The result of a typed supply or adjustment. The preview is advisory: the service counts from the stock that it reads.
import type { LabelKey } from "../../../shared/translations/index.ts";

/** Add to the stock, set it to what was counted, or change it by a signed difference. */
export type ChangeMode = "SUPPLY" | "COUNTED" | "DELTA";

export interface StockChangeForm {
  mode: ChangeMode;
  amount: string;
  reference: string;
  reason: string;
}

interface ChangePreview {
  /** Null while the typed amount is missing or not allowed in this mode. */
  amount: number | null;
  /** What is wrong with the amount. */
  problem: LabelKey | null;
  difference: number | null;
  after: number | null;
  /** Whether it can be sent. */
  isComplete: boolean;
}

const rules = {
  SUPPLY: { allows: (amount) => amount > 0, missing: null, invalid: "inventory.validation.positiveSupply" },
  COUNTED: {
    allows: (amount) => amount >= 0,
    missing: "inventory.validation.countedRequired",
    invalid: "inventory.validation.countedInteger",
  },
  DELTA: {
    allows: (amount) => amount !== 0,
    missing: "inventory.validation.deltaRequired",
    invalid: "inventory.validation.deltaRequired",
  },
} as const satisfies Record<
  ChangeMode,
  { allows(amount: number): boolean; missing: LabelKey | null; invalid: LabelKey }
>;

/** "12", " 12 ", "12.0" and "1e2" are whole numbers; null for anything else. */
function parseRequiredIntegerInput(text: string): number | null {
  const isNumber = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text.trim());
  return isNumber && Number.isSafeInteger(Number(text)) ? Number(text) : null;
}

/** `stock` is null while it is not known. */
export function previewChange(form: StockChangeForm, stock: number | null): ChangePreview {
  const { allows, missing, invalid } = rules[form.mode];
  const hasReason = form.reason.trim() !== "";
  const amount = parseRequiredIntegerInput(form.amount);
  if (amount === null || !allows(amount)) {
    // An empty amount is reported only once the user has typed a reason.
    const problem = form.amount.trim() !== "" ? invalid : hasReason ? missing : null;
    return { amount: null, problem, difference: null, after: null, isComplete: false };
  }
  if (form.mode === "SUPPLY") {
    return {
      amount,
      problem: null,
      difference: amount,
      after: stock === null ? null : stock + amount,
      isComplete: true,
    };
  }
  if (stock === null) return { amount, problem: null, difference: null, after: null, isComplete: false };
  const difference = form.mode === "COUNTED" ? amount - stock : amount;
  const after = stock + difference;
  return { amount, problem: null, difference, after, isComplete: hasReason && difference !== 0 && after >= 0 };
}
