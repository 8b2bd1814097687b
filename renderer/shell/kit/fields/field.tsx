import { type ComponentProps, type KeyboardEvent, type ReactNode, useId, useState } from "react";
import { isTouchTarget, type TouchKeyboardMode } from "../../touch-keyboard/field.ts";
import { afterPress } from "../../touch-keyboard/press.ts";
import { classNames } from "../class-names.ts";
import { Input, type InputProps, type TypingProps, useTyping } from "./input.tsx";
import { Select, type SelectProps } from "./select.tsx";
import { useOwnValidation } from "./use-own-validation.ts";

interface FieldTexts {
  label: ReactNode;
  hint?: ReactNode;
  /** What is wrong and how to put it right; marks the field as invalid. */
  error?: ReactNode;
}

interface TypedTexts extends FieldTexts {
  /** What is wrong with the text as it stands. It waits until the field is left. */
  fault?: ReactNode;
}

export type FieldProps = InputProps & TypedTexts;

export function Field({ label, hint, error, fault, className, ...rest }: FieldProps) {
  const field = useField({ label, hint, error, fault }, rest);
  const keyboard = rest.keyboard ?? keyboards[rest.type ?? "text"];
  return (
    <FieldFrame {...field} className={className}>
      <Input data-touch-label={titleOf(label)} {...rest} keyboard={keyboard} {...field.control} />
    </FieldFrame>
  );
}

/**
 * A reference that may stand on its slip as a barcode: what is scanned stays, behind what was typed. Where the next article
 * is scanned, a reference is an ordinary `Field`.
 */
export const ReferenceField = (props: FieldProps) => <Field maxLength={120} data-codes="keep" {...props} />;

// A till without a keyboard must be able to fill in everything, so every field that takes text names its keys.
const keyboards: Readonly<Record<string, TouchKeyboardMode>> = {
  text: "text",
  search: "text",
  url: "email",
  email: "email",
  tel: "phone",
  password: "password",
};

const titleOf = (label: ReactNode) => (typeof label === "string" ? label : undefined);

export function SelectField({ label, hint, error, className, ...rest }: SelectProps & FieldTexts) {
  const field = useField({ label, hint, error }, rest);
  return (
    <FieldFrame {...field} className={className}>
      <Select {...rest} {...field.control} />
    </FieldFrame>
  );
}

interface TextAreaFieldProps extends ComponentProps<"textarea">, FieldTexts, TypingProps {
  invalid?: boolean;
}

export function TextAreaField({
  label,
  hint,
  error,
  invalid,
  className,
  keyboard = "text",
  onValue,
  ...rest
}: TextAreaFieldProps) {
  const field = useField({ label, hint, error }, { ...rest, invalid });
  const typing = useTyping({ ...rest, onValue });
  const { invalid: isInvalid, ...control } = field.control;
  return (
    <FieldFrame {...field} className={className}>
      <textarea
        autoComplete="off"
        data-touch-keyboard={keyboard}
        data-touch-label={titleOf(label)}
        data-codes="offer"
        {...rest}
        {...typing}
        {...control}
        className="input"
        aria-invalid={isInvalid || undefined}
      />
    </FieldFrame>
  );
}

interface ControlProps {
  id?: string;
  value?: unknown;
  required?: boolean;
  invalid?: boolean;
  "aria-label"?: string;
  "aria-describedby"?: string;
}

/** Ties a control to its label, hint and error, for eyes and for screen readers. */
function useField({ fault, ...texts }: TypedTexts, props: ControlProps) {
  const id = useId();
  const labelId = `${id}-label`;
  const hintId = texts.hint ? `${id}-hint` : undefined;
  const { error: validationError, onInvalid, onInput } = useOwnValidation(titleOf(texts.label), props.value);
  const [isLeft, setLeft] = useState(false);
  const error = validationError ?? (texts.error || (isLeft && fault));
  const errorId = error ? `${id}-error` : undefined;
  return {
    ...texts,
    error,
    onInput() {
      onInput();
      setLeft(false);
    },
    onBlur: () => afterPress(() => setLeft(true)),
    /** Enter shows what is wrong too, and selects the text so that what is typed next replaces it. */
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== "Enter" || event.defaultPrevented || !fault || !isTouchTarget(event.target)) return;
      event.preventDefault();
      setLeft(true);
      event.target.select();
    },
    required: props.required,
    labelId,
    hintId,
    errorId,
    control: {
      id: props.id ?? id,
      invalid: Boolean(error) || props.invalid,
      onInvalid,
      // The label element also holds hint and error, which are no part of the name.
      "aria-labelledby": props["aria-label"] ? undefined : labelId,
      "aria-describedby": descriptionIds(props["aria-describedby"], hintId, errorId),
    },
  };
}

function descriptionIds(...ids: (string | undefined)[]): string | undefined {
  return classNames(...ids) || undefined;
}

interface FieldFrameProps extends ReturnType<typeof useField> {
  className?: string;
  children: ReactNode;
}

function FieldFrame({
  label,
  labelId,
  required,
  control,
  hint,
  hintId,
  error,
  errorId,
  onInput,
  onBlur,
  onKeyDown,
  className,
  children,
}: FieldFrameProps) {
  return (
    <label
      className={classNames("field", className)}
      htmlFor={control.id}
      onInput={onInput}
      onBlur={onBlur}
      onKeyDown={onKeyDown}
    >
      <FieldLabel id={labelId} label={label} required={required} />
      {children}
      {hint && <small id={hintId}>{hint}</small>}
      {error && (
        <small id={errorId} role="alert">
          {error}
        </small>
      )}
    </label>
  );
}

export function FieldLabel({ id, label, required }: { id?: string; label: ReactNode; required?: boolean }) {
  return (
    <span>
      <span id={id}>{label}</span> {required && <b aria-hidden="true">*</b>}
    </span>
  );
}
