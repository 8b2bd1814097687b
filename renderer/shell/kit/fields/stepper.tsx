import { Minus, Plus } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { clamp } from "../../../../shared/pricing/amounts.ts";
import { useI18n } from "../../contexts/i18n.tsx";
import { pressEnter } from "../../touch-keyboard/writing.ts";
import { readWholeNumber } from "../../typed-numbers.ts";
import { Button, type ButtonProps } from "../actions/button.tsx";
import { Input } from "./input.tsx";

interface StepperProps {
  /** Null after a text that is no such number; it stays in the field until it is put right. */
  value: number | null;
  min?: number;
  max: number;
  /** What the field and its two buttons are called, such as "Retirer un Riz parfumé 5 kg". */
  labels: { field: string; less: string; more: string };
  disabled?: boolean;
  /** A whole number between `min` and `max`, or else null. `isFirst` when it was typed in the place of a 0. */
  onValue: (value: number | null, isFirst?: boolean) => void;
  /** Takes the presses of the two buttons, where `value` follows them late and quick presses must still add up. */
  onStep?: (step: 1 | -1) => void;
}

/** A small whole number that is mostly changed by one. */
export function Stepper({ value, min = 0, max, labels, disabled, onValue, onStep }: StepperProps) {
  const { t } = useI18n();
  const [refusedText, setRefusedText] = useState("");
  const step = onStep ?? ((by: number) => onValue(clamp((value ?? min) + by, min, max)));

  function read(text: string, former: string) {
    const typed = readWholeNumber(text, { min, max, empty: min }).value;
    if (typed === null) setRefusedText(text);
    onValue(typed, former === "0" && !text.startsWith(former));
  }
  const field = (
    <span className="stepper">
      <StepButton
        size="sm"
        icon={Minus}
        title={labels.less}
        disabled={disabled || value === null || value === min}
        onClick={() => step(-1)}
      />
      <Input
        size="sm"
        keyboard="integer"
        selectsOnEntry
        aria-label={labels.field}
        data-touch-label={labels.field}
        disabled={disabled}
        invalid={value === null}
        value={value ?? refusedText}
        onValue={read}
      />
      <StepButton
        size="sm"
        icon={Plus}
        title={labels.more}
        disabled={disabled || value === null || value === max}
        onClick={() => step(1)}
      />
    </span>
  );
  return (
    <>
      {field}
      {value === null && (
        <small role="alert" className="due">
          {t("validation.range", { min, max })}
        </small>
      )}
    </>
  );
}

/** "+" or "−" beside a number. Enter does there what it does in the number: whoever has stepped to it applies it. */
export function StepButton(props: ButtonProps) {
  function enterNumber(event: KeyboardEvent<HTMLButtonElement>) {
    if (event.key !== "Enter") return;
    event.preventDefault();
    const number = event.currentTarget.parentElement?.querySelector("input");
    if (number) pressEnter(number);
  }
  return <Button type="button" variant="secondary" data-counts-presses onKeyDown={enterNumber} {...props} />;
}
