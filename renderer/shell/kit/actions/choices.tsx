import type { ReactNode } from "react";
import { classNames } from "../class-names.ts";
import type { Icon } from "../icon.ts";

export interface Choice<Value extends string> {
  value: Value;
  label: ReactNode;
  /** A quiet line under the label of a tab. */
  detail?: string;
  icon?: Icon;
  disabled?: boolean;
  title?: string;
  /** For screen readers, where the label is only a sign such as "%". */
  name?: string;
  /** Says why this choice needs a look, such as unsaved changes; shown as a dot. */
  mark?: string;
}

interface ChoicesProps<Value extends string> {
  /** What is chosen here, for screen readers. */
  label: string;
  /** Lets a failure of the form find this field. */
  name?: string;
  choices: readonly Choice<Value>[];
  value: Value;
  onValue: (value: Value) => void;
  disabled?: boolean;
  /** The id of a line that explains the choices. */
  describedBy?: string;
  /** Small chips that all stay in sight, in as many rows as they need. */
  wraps?: boolean;
  className?: string;
}

/** A value with two to four choices, all in sight. */
export function Segmented<Value extends string>(props: ChoicesProps<Value>) {
  return <Choices kind="segmented" {...props} />;
}

/** Places inside one page, each with its own content. */
export function Tabs<Value extends string>(props: ChoicesProps<Value>) {
  return <Choices kind="tabs" {...props} />;
}

/** One filter out of many, such as a category, in a row that scrolls sideways. */
export function Chips<Value extends string>(props: ChoicesProps<Value>) {
  return <Choices kind="chips" {...props} />;
}

/** The stations of a process that lasts days, each a place of the page. A child is a remark at their end. */
export function Stages<Value extends string>(props: ChoicesProps<Value> & { children?: ReactNode }) {
  return <Choices kind="stages" {...props} />;
}

function Choices<Value extends string>({
  kind,
  label,
  name,
  choices,
  value,
  onValue,
  disabled,
  describedBy,
  wraps,
  className,
  children,
}: ChoicesProps<Value> & { kind: "segmented" | "tabs" | "chips" | "stages"; children?: ReactNode }) {
  return (
    <fieldset
      name={name}
      className={classNames(kind, wraps && "wraps", className)}
      aria-label={label}
      aria-describedby={describedBy}
      disabled={disabled}
    >
      {choices.map((choice) => (
        <button
          key={choice.value}
          type="button"
          value={choice.value}
          aria-pressed={choice.value === value}
          disabled={choice.disabled}
          title={choice.title}
          aria-label={choice.name}
          onClick={() => onValue(choice.value)}
        >
          {choice.icon && <choice.icon className="icon" />}
          {choice.detail ? (
            <span>
              {choice.label} <small>{choice.detail}</small>
            </span>
          ) : (
            choice.label
          )}
          {choice.mark && <span className="dot" role="img" aria-label={choice.mark} title={choice.mark} />}
        </button>
      ))}
      {children}
    </fieldset>
  );
}
