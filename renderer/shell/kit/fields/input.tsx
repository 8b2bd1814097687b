import { Eye, EyeOff } from "lucide-react";
import {
  type ChangeEvent,
  type ChangeEventHandler,
  type ComponentProps,
  type FocusEvent,
  type FocusEventHandler,
  type MouseEvent,
  type ReactNode,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useI18n } from "../../contexts/i18n.tsx";
import { useTypedText } from "../../hooks/use-typed-text.ts";
import type { TouchKeyboardMode } from "../../touch-keyboard/field.ts";
import { decimalAsHeld, decimalAsShown } from "../../typed-numbers.ts";
import { Button } from "../actions/button.tsx";
import { classNames } from "../class-names.ts";
import { cssVariables } from "../css-variables.ts";
import type { Icon } from "../icon.ts";

export interface ControlLook {
  /** "xl" is for the one amount that a form is about. */
  size?: "sm" | "md" | "lg" | "xl";
  density?: "comfortable" | "compact";
  invalid?: boolean;
  fullWidth?: boolean;
}

/** What every field that takes text has in common. */
export interface TypingProps {
  /** Keys that the touch keyboard offers; "off" keeps it away. */
  keyboard?: TouchKeyboardMode | "off";
  /**
   * Receives the text as it is typed, and the one before. The field keeps that text until it is left, however the value
   * is tidied.
   */
  onValue?: (text: string, former: string) => void;
}

/**
 * What becomes of a code that is scanned into a field:
 * - "take": it takes the place of the text, and the field acts on it, as a search does.
 * - "replace": it takes the place of the text, which is another barcode or user name.
 * - "keep": it stays behind the words that were typed, until the next one is scanned, as in a `ReferenceField`.
 * - "offer": the page may use it. Where it doesn't, a text keeps it; a number or a date gets its former content back.
 * - "refuse": the same for a text in which no code makes sense.
 */
export type UseOfCodes = "take" | "replace" | "keep" | "offer" | "refuse";

interface InputExtras {
  /** A sign at the left end. */
  icon?: Icon;
  /** What the value counts, such as "%" or "min". */
  unit?: ReactNode;
  /** A button at the right end. */
  action?: ReactNode;
}

export interface InputProps
  extends Omit<ComponentProps<"input">, "size" | "type">,
    ControlLook,
    TypingProps,
    InputExtras {
  /** For numbers and dates there are `AmountField`, `QuantityField` and `DateField`. */
  type?: "text" | "search" | "password" | "email" | "tel" | "url" | "date" | "time" | "datetime-local";
  /** The value that stands for nothing yet, such as "0.00": what is typed next takes its place. */
  zero?: string;
  /** Entering the field selects its text, so that what is typed next replaces it. */
  selectsOnEntry?: boolean;
  /**
   * A scanner's Enter reaches this field and sends its form. In every other field it does nothing. With `false` the page
   * gets what is scanned into a field for codes.
   */
  takesCodes?: boolean;
  /** For a secret that somebody types on another's screen: nothing can uncover it. */
  staysCovered?: boolean;
  /** Width in characters. */
  nativeSize?: number;
  "data-touch-keyboard"?: string;
  "data-codes"?: UseOfCodes;
}

export function Input({ type = "text", icon, unit, action, ...rest }: InputProps) {
  if (type === "password") return <PasswordInput icon={icon} {...rest} />;
  return (
    <Extras icon={icon} unit={unit} action={action}>
      <TextInput type={type} {...(rest.keyboard === "numeric" ? asDecimal(rest) : rest)} />
    </Extras>
  );
}

function asDecimal<Props extends InputProps>(props: Props): Props {
  const { value, zero, placeholder, onValue } = props;
  return {
    ...props,
    value: typeof value === "string" ? decimalAsShown(value) : value,
    zero: zero && decimalAsShown(zero),
    placeholder: placeholder && decimalAsShown(placeholder),
    onValue: onValue && ((text: string, former: string) => onValue(decimalAsHeld(text), decimalAsHeld(former))),
  };
}

function Extras({ icon: InputIcon, unit, action, children }: InputExtras & { children: ReactNode }) {
  if (!InputIcon && !unit && !action) return children;
  return (
    <span
      className="with-icon"
      style={typeof unit === "string" ? cssVariables({ "unit-length": unit.length }) : undefined}
    >
      {InputIcon && <InputIcon className="icon" />}
      {children}
      {unit && <span className="unit">{unit}</span>}
      {action}
    </span>
  );
}

function TextInput({
  size,
  density,
  invalid,
  fullWidth,
  nativeSize,
  className,
  keyboard,
  zero,
  selectsOnEntry = zero !== undefined,
  takesCodes,
  type,
  onValue,
  ...rest
}: Omit<InputProps, keyof InputExtras>) {
  const typing = useTyping({ ...rest, onValue });
  const selection = useSelectionOnEntry(rest);
  return (
    <input
      type={type}
      inputMode={inputModes[keyboard ?? "off"]}
      data-touch-keyboard={keyboard}
      data-touch-clear-value={zero}
      data-codes={takesCodes ? "take" : takesCodes === undefined && keyboard === "code" ? "replace" : "offer"}
      autoComplete="off"
      {...rest}
      {...(selectsOnEntry && selection)}
      {...typing}
      className={controlClass({ size, density, fullWidth }, className)}
      style={size === "xl" ? cssVariables({ characters: String(typing.value ?? "").length }) : rest.style}
      size={nativeSize}
      aria-invalid={invalid || rest["aria-invalid"]}
    />
  );
}

function useSelectionOnEntry({ onFocus, onMouseDown, onClick }: ComponentProps<"input">) {
  const isPressed = useRef(false);
  return {
    onFocus(event: FocusEvent<HTMLInputElement>) {
      isPressed.current = false;
      event.currentTarget.select();
      onFocus?.(event);
    },
    onMouseDown(event: MouseEvent<HTMLInputElement>) {
      const field = event.currentTarget;
      onMouseDown?.(event);
      const isAllSelected = field.selectionStart === 0 && field.selectionEnd === field.value.length;
      // The page may have given it the focus, as after a scan. Nobody has been in it then.
      if (document.activeElement === field && (isPressed.current || !isAllSelected)) return;
      // The press would put the caret in the place of the selection.
      event.preventDefault();
      field.focus();
      isPressed.current = true;
    },
    onClick(event: MouseEvent<HTMLInputElement>) {
      // A second click of the mouse places the caret. A finger can't aim between two digits.
      if (isTouch(event)) event.currentTarget.select();
      onClick?.(event);
    },
  };
}

/** Whether a click came from a finger. */
export function isTouch({ nativeEvent }: MouseEvent): boolean {
  return nativeEvent instanceof PointerEvent && nativeEvent.pointerType === "touch";
}

const inputModes = {
  off: undefined,
  text: undefined,
  code: undefined,
  password: undefined,
  email: "email",
  phone: "tel",
  numeric: "decimal",
  integer: "numeric",
} as const;

function PasswordInput({
  icon,
  keyboard = "password",
  staysCovered,
  ...rest
}: Omit<InputProps, "type" | "unit" | "action">) {
  const { t } = useI18n();
  const [isVisible, setVisible] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle(rest.ref, () => field.current as HTMLInputElement);
  const isEmpty = rest.value === "";
  useLayoutEffect(() => {
    if (!isEmpty || !field.current) return;
    forgetTyping(field.current);
    // What is typed next may be somebody else's.
    setVisible(false);
  }, [isEmpty]);
  /** Between the field and its eye, the field isn't left. */
  function coverWhenLeft({ currentTarget, relatedTarget }: FocusEvent) {
    if (!currentTarget.parentElement?.contains(relatedTarget)) setVisible(false);
  }
  const toggle = (
    <Button
      type="button"
      variant="ghost"
      icon={isVisible ? EyeOff : Eye}
      title={t(isVisible ? "common.actions.hidePassword" : "common.actions.showPassword")}
      aria-pressed={isVisible}
      disabled={rest.disabled}
      // The caret stays in the field. Where there is none, the eye takes the focus, so that the field can be left.
      onMouseDown={(event) => document.activeElement === field.current && event.preventDefault()}
      onBlur={coverWhenLeft}
      onClick={(event) => {
        // A label or form around the field must not answer this press.
        event.preventDefault();
        event.stopPropagation();
        setVisible(!isVisible);
      }}
    />
  );
  return (
    <Extras icon={icon} action={!staysCovered && toggle}>
      <TextInput
        data-secret="true"
        {...rest}
        ref={field}
        keyboard={keyboard}
        type={isVisible ? "text" : "password"}
        onBlur={(event) => {
          coverWhenLeft(event);
          rest.onBlur?.(event);
        }}
      />
    </Extras>
  );
}

/** The browser's "undo" would bring a refused secret back. With its type, a field loses what there is to undo. */
function forgetTyping(field: HTMLInputElement): void {
  const { type } = field;
  field.type = type === "text" ? "password" : "text";
  field.type = type;
}

export function controlClass(look: ControlLook, className?: string): string {
  return classNames("input", look.size, look.density, look.fullWidth === false && "fit", className);
}

interface TypingHandlers<Element> extends TypingProps {
  value?: string | number | readonly string[];
  onChange?: ChangeEventHandler<Element, Element>;
  onBlur?: FocusEventHandler<Element>;
}

/** Turns `onValue` into the handlers of the element itself. */
export function useTyping<Element extends { value: string }>(props: TypingHandlers<Element>) {
  const { value, onValue, onChange, onBlur } = props;
  const typed = useTypedText(String(value ?? ""));
  if (!onValue) return { value, onChange, onBlur };
  return {
    value: typed.text,
    onChange(event: ChangeEvent<Element, Element>) {
      typed.type(event.target.value);
      onValue(event.target.value, typed.text);
      onChange?.(event);
    },
    onBlur(event: FocusEvent<Element>) {
      typed.leave();
      onBlur?.(event);
    },
  };
}
