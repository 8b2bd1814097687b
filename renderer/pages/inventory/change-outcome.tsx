import { signedQuantity } from "../../shell/format.ts";
import { Figure, Outcome } from "../../shell/kit/index.ts";

interface ChangeOutcomeProps {
  change: { stock: number | null; difference: number | null; after: number | null };
  /** Without a label for it, the difference is not shown. */
  labels: { stock: string; difference?: string; after: string };
  /** Stands for a figure that can't be known yet. */
  unknown: string;
}

/** The stock before and after what is being typed. */
export function ChangeOutcome({ change: { stock, difference, after }, labels, unknown }: ChangeOutcomeProps) {
  const tone = difference && difference > 0 ? "success" : "danger";
  return (
    <Outcome>
      <Figure label={labels.stock}>{stock ?? unknown}</Figure>
      {labels.difference && (
        <Figure label={labels.difference} tone={difference ? tone : undefined}>
          {difference === null ? unknown : signedQuantity(difference)}
        </Figure>
      )}
      <Figure label={labels.after} tone={after !== null && after < 0 ? "danger" : undefined}>
        {after ?? unknown}
      </Figure>
    </Outcome>
  );
}
