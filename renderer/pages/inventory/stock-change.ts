// The result of a typed supply or adjustment. The preview is advisory: the service counts from the stock that it reads.
import type { LabelKey, Translate } from "../../../shared/translations/index.ts";
import { readWholeNumber } from "../../shell/typed-numbers.ts";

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
  problem: string | null;
  difference: number | null;
  after: number | null;
  /** Whether it can be sent. */
  isComplete: boolean;
}

const rules = {
  SUPPLY: { min: 1, missing: null, tooLow: "inventory.validation.positiveSupply" },
  COUNTED: {
    min: 0,
    missing: "inventory.validation.countedRequired",
    tooLow: "inventory.validation.countedInteger",
  },
  DELTA: {
    min: Number.MIN_SAFE_INTEGER,
    missing: "inventory.validation.deltaRequired",
    tooLow: "inventory.validation.deltaRequired",
  },
} as const satisfies Record<ChangeMode, { min: number; missing: LabelKey | null; tooLow: LabelKey }>;

const withoutAmount = (problem: string | null): ChangePreview => ({
  amount: null,
  problem,
  difference: null,
  after: null,
  isComplete: false,
});

/** `stock` is null while it is not known. */
export function previewChange(form: StockChangeForm, stock: number | null, t: Translate): ChangePreview {
  const { min, missing, ...texts } = rules[form.mode];
  const tooLow = t(texts.tooLow);
  const hasReason = form.reason.trim() !== "";
  const { value: amount, fault } = readWholeNumber<string | null>(form.amount, {
    min,
    // An empty amount is reported only once the user has typed a reason.
    missing: hasReason && missing ? t(missing) : null,
    tooLow,
    invalid: t("validation.wholeNumber"),
  });
  const isNothing = /^0+$/.test(form.amount.trim());
  if (isNothing && form.mode !== "COUNTED") return { ...withoutAmount(tooLow), difference: 0 };
  if (amount === null) return withoutAmount(fault);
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
  return {
    amount,
    problem: null,
    difference,
    after,
    isComplete: hasReason && (difference > 0 || (difference < 0 && after >= 0)),
  };
}
