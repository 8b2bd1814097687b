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
 * A year of two digits is one of this century, though the browser takes 27 for the year 27. The field shows the meant year
 * at once. Up to 20 it does so when it is left: that can be the beginning of 1999 or 2027.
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
        const meant = target.value.replace(/^00/, "20");
        typed.type(/^00(0|1|20)/.test(target.value) ? target.value : meant);
        onValue(meant);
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
