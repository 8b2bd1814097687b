// The payment panels bring their own keys: the touch keyboard would cover the amounts.
import { Delete } from "lucide-react";
import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { currencySign, formatNumber } from "../../../shell/format.ts";
import { Button, classNames, cssVariables, Input } from "../../../shell/kit/index.ts";
import { readAmount, withoutCurrency } from "../../../shell/typed-numbers.ts";
import { useTillValue } from "../store/use-till.ts";
import {
  decimalSeparator,
  type EnteredAmount,
  editText,
  entryTextOf,
  phoneMaxLength,
  shownAmount,
} from "./amount-text.ts";
import styles from "./entry.module.css";
import { quickAmountsCents } from "./methods.ts";

interface KeypadFieldProps extends Pick<ComponentProps<typeof Input>, "autoFocus" | "invalid" | "disabled" | "onBlur"> {
  label: string;
  text: string;
  onText: (text: string) => void;
}

/** Writes into a field as its keys do: the field has the focus afterwards, and its caret follows. */
function useKeypadField(onText: (text: string) => void) {
  const field = useRef<HTMLInputElement>(null);
  function press(key: string) {
    const { value = "", selectionStart, selectionEnd } = field.current ?? {};
    const { text, caret } = editText(value, key, selectionStart ?? undefined, selectionEnd ?? undefined);
    flushSync(() => onText(text));
    field.current?.focus({ preventScroll: true });
    field.current?.setSelectionRange(caret, caret);
  }
  return { field, press };
}

/** The quick amounts stand beside them. The upper rows take two when there are more than three. */
const lowerRows = (separator: string) => [
  ["4", "5", "6"],
  ["1", "2", "3"],
  ["clear", "0", separator],
];

function quickAmountsBeside(row: number, amounts: readonly number[]): readonly number[] {
  const pairs = Math.max(0, amounts.length - 3);
  const firstOf = (one: number) => one + Math.min(one, pairs);
  return amounts.slice(firstOf(row), firstOf(row + 1));
}

interface AmountKeypadFieldProps extends Omit<KeypadFieldProps, "text" | "onText"> {
  amount: EnteredAmount;
  onAmount: (amount: string) => void;
  onExact: () => void;
  dueCents: number;
}

/** An amount field with its "exact" button and its keypad. */
export function AmountKeypadField({ label, amount, onAmount, onExact, dueCents, ...rest }: AmountKeypadFieldProps) {
  const { t } = useI18n();
  const currency = useCurrency();
  const amountText = useAmountText();
  const quickAmounts = quickAmountsCents(useTillValue((state) => state.settings));
  const text = shownAmount(amount, dueCents, currency);
  const { field, press } = useKeypadField(onAmount);
  /** Selects what it writes: a digit behind "2 500" would not be meant. */
  function write(amountIn: () => void) {
    flushSync(amountIn);
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  }
  // So it stays when the price of an exact amount arrives.
  useLayoutEffect(() => {
    if (text && typeof amount !== "string" && document.activeElement === field.current) field.current?.select();
  }, [text, amount, field]);
  // The customer who had to be chosen first is chosen, and nothing else has the focus.
  useEffect(() => {
    if (!rest.disabled && document.activeElement === document.body) field.current?.focus({ preventScroll: true });
  }, [rest.disabled, field]);

  const textKey = (key: string) => <TextKey key={key} name={key} onPress={() => press(key)} />;
  function add(cents: number) {
    const { value } = readAmount(text, { empty: 0 });
    // A text that can't be read stays with its error.
    if (value === null) return;
    // One note that covers the exact amount was given in its place, not on top of it.
    const coversExact = typeof amount !== "string" && cents >= value;
    write(() => onAmount(entryTextOf(coversExact ? cents : value + cents, currency)));
  }
  function quickKey(cents: number) {
    const name = t("sales.posUi.methodPanel.addAmount", { amount: amountText(cents) });
    const face = `+${formatNumber(cents / 100, { maximumFractionDigits: 2 })}`;
    return (
      <Key
        key={cents}
        name={name}
        className={styles.quick}
        style={cssVariables({ characters: face.length })}
        onClick={() => add(cents)}
      >
        {face}
      </Key>
    );
  }
  return (
    <>
      <div className="row">
        <LargeInput
          {...rest}
          ref={field}
          label={label}
          text={text}
          onText={(typed) => onAmount(withoutCurrency(typed, currency))}
          inputMode="decimal"
          unit={currencySign(currency)}
          placeholder={entryTextOf(0, currency)}
        />
        <Button
          type="button"
          variant="secondary"
          className={styles.exact}
          disabled={rest.disabled}
          onClick={() => write(onExact)}
        >
          {t("sales.posUi.payment.exactAmount")}
        </Button>
      </div>
      <Keypad
        label={t("sales.posUi.payment.keypadAria")}
        columns={4}
        isWide={quickAmounts.length > 3}
        disabled={rest.disabled}
      >
        {["7", "8", "9", "backspace"].map(textKey)}
        {lowerRows(decimalSeparator()).map((keys, row) => [
          ...keys.map(textKey),
          <div key="quick" className={styles.quickKeys}>
            {quickAmountsBeside(row, quickAmounts).map(quickKey)}
          </div>,
        ])}
      </Keypad>
    </>
  );
}

const phoneKeys = [..."123456789+0", "backspace"];

export function PhoneKeypadField({ label, text, onText, ...rest }: KeypadFieldProps) {
  const { t } = useI18n();
  const { field, press } = useKeypadField(onText);
  return (
    <>
      <div className="row">
        <LargeInput
          {...rest}
          ref={field}
          label={label}
          text={text}
          onText={onText}
          type="tel"
          maxLength={phoneMaxLength}
        />
      </div>
      <Keypad label={t("touchKeyboard.modes.phone")} columns={3} disabled={rest.disabled}>
        {phoneKeys.map((key) => (
          <TextKey key={key} name={key} onPress={() => press(key)} />
        ))}
      </Keypad>
    </>
  );
}

function LargeInput({ label, text, onText, ...rest }: KeypadFieldProps & ComponentProps<typeof Input>) {
  return (
    <span className={styles.typed}>
      <Input
        {...rest}
        size="xl"
        keyboard="off"
        aria-label={label}
        title={label}
        value={text}
        onChange={(event) => onText(event.target.value)}
      />
    </span>
  );
}

interface KeypadProps {
  label: string;
  columns: number;
  /** Whether the last column has room for two keys side by side. */
  isWide?: boolean;
  disabled?: boolean;
  children: ReactNode;
}

function Keypad({ label, columns, isWide, disabled, children }: KeypadProps) {
  return (
    <fieldset
      className={classNames(styles.keypad, isWide && styles.wide)}
      style={cssVariables({ columns })}
      aria-label={label}
      disabled={disabled}
    >
      {children}
    </fieldset>
  );
}

function TextKey({ name, onPress }: { name: string; onPress: () => void }) {
  const { t } = useI18n();
  if (name.length === 1) return <Key onClick={onPress}>{name}</Key>;
  const isClear = name === "clear";
  return (
    <Key
      name={t(isClear ? "touchKeyboard.clear" : "sales.posUi.mobileMoney.backspace")}
      className="act"
      onClick={onPress}
    >
      {isClear ? "C" : <Delete className="icon" />}
    </Key>
  );
}

/** A key never takes the focus, so the field keeps its caret. A real keyboard needs none of them. */
function Key({ name, className, ...rest }: ComponentProps<"button">) {
  return (
    <button
      {...rest}
      type="button"
      tabIndex={-1}
      className={classNames("key", styles.key, className)}
      title={name}
      aria-label={name}
      data-counts-presses
      onMouseDown={(event) => event.preventDefault()}
    />
  );
}
