import { Minus, Plus } from "lucide-react";
import { Button } from "./button.tsx";
import { Input } from "./input.tsx";

interface StepperProps {
  value: number;
  min?: number;
  max: number;
  /** What the field and its two buttons are called, such as "Retirer un Riz parfumé 5 kg". */
  labels: { field: string; less: string; more: string };
  disabled?: boolean;
  /** Always a whole number between `min` and `max`. */
  onValue: (value: number) => void;
  /** Takes the presses of the two buttons, where `value` follows them late and quick presses must still add up. */
  onStep?: (step: 1 | -1) => void;
}

/** A small whole number that is mostly changed by one. */
export function Stepper({ value, min = 0, max, labels, disabled, onValue, onStep }: StepperProps) {
  const change = (next: number) => onValue(Math.min(max, Math.max(min, Number.isNaN(next) ? min : next)));
  const step = onStep ?? ((by: number) => change(value + by));
  const button = { type: "button", variant: "secondary", size: "sm" } as const;
  return (
    <span className="stepper">
      <Button
        {...button}
        icon={Minus}
        title={labels.less}
        disabled={disabled || value <= min}
        onClick={() => step(-1)}
      />
      <Input
        size="sm"
        keyboard="integer"
        zero="0"
        aria-label={labels.field}
        data-touch-label={labels.field}
        disabled={disabled}
        value={value}
        onValue={(text) => change(Number.parseInt(text, 10))}
      />
      <Button {...button} icon={Plus} title={labels.more} disabled={disabled || value >= max} onClick={() => step(1)} />
    </span>
  );
}
