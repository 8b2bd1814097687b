import type { MouseEvent } from "react";
import { dateLocaleForLanguage } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../contexts/i18n.tsx";
import { Field, type FieldProps } from "./field.tsx";
import { isTouch } from "./input.tsx";

interface DateFieldProps extends Omit<FieldProps, "type"> {
  /** Also asks for hour and minute. */
  withTime?: boolean;
}

/**
 * A day such as "2026-03-01", or "2026-03-01T07:42" with its time; "" while it is empty or incomplete. `shared/days.ts`
 * turns both into instants.
 */
export function DateField({ withTime = false, max, ...rest }: DateFieldProps) {
  // The browser orders day and month before the field is in the page, so it cannot inherit the page's language.
  const { language } = useI18n();
  // Without a last day the browser takes years of six digits.
  const lastDay = withTime ? "9999-12-31T23:59" : "9999-12-31";
  return (
    <Field
      lang={dateLocaleForLanguage(language)}
      type={withTime ? "datetime-local" : "date"}
      max={max || lastDay}
      onClick={openCalendar}
      {...rest}
    />
  );
}

/** A finger can't type into the parts of a date, so the whole field opens the calendar. */
function openCalendar(event: MouseEvent<HTMLInputElement>): void {
  if (isTouch(event) && !event.currentTarget.readOnly) event.currentTarget.showPicker();
}
