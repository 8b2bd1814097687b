import type { MouseEvent } from "react";
import { dateLocaleForLanguage } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../contexts/i18n.tsx";
import { useTypedText } from "../../hooks/use-typed-text.ts";
import { Field, type FieldProps } from "./field.tsx";
import { isTouch } from "./input.tsx";

interface DateFieldProps extends Omit<FieldProps, "type" | "value" | "onValue"> {
  /**
   * A day such as "2026-03-01", or "2026-03-01T07:42" with its time; "" while it is empty or incomplete. `shared/days.ts`
   * turns both into instants.
   */
  value: string;
  onValue: (value: string) => void;
  /** Also asks for hour and minute. */
  withTime?: boolean;
}

/**
 * A year of two digits is one of this century. The browser takes 27 for the year 27, and also the 20 of 2027 while that is
 * being typed. So the field shows the meant year only once its next part, or the form, gets its turn.
 */
export function DateField({ withTime = false, max, value, onValue, ...rest }: DateFieldProps) {
  // The browser orders day and month before the field is in the page, so it cannot inherit the page's language.
  const { language } = useI18n();
  const typed = useTypedText(value);
  // Without a last day the browser takes years of six digits.
  const lastDay = withTime ? "9999-12-31T23:59" : "9999-12-31";
  return (
    <Field
      lang={dateLocaleForLanguage(language)}
      type={withTime ? "datetime-local" : "date"}
      max={max || lastDay}
      value={typed.text}
      onChange={({ target }) => {
        typed.type(target.value);
        onValue(target.value.replace(/^00/, "20"));
      }}
      onKeyDown={({ key }) => /^(Enter|Tab|Arrow)/.test(key) && typed.leave()}
      onBlur={typed.leave}
      onClick={(event) => {
        typed.leave();
        openCalendar(event);
      }}
      {...rest}
    />
  );
}

/** A finger can't type into the parts of a date, so the whole field opens the calendar. */
function openCalendar(event: MouseEvent<HTMLInputElement>): void {
  if (isTouch(event) && !event.currentTarget.readOnly) event.currentTarget.showPicker();
}
