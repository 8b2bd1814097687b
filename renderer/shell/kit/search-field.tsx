import { Search } from "lucide-react";
import { classNames } from "./class-names.ts";
import type { Icon } from "./icon.ts";
import { Input, type InputProps } from "./input.tsx";

interface SearchFieldProps extends InputProps {
  /** Read by screen readers and shown above the touch keyboard. */
  label: string;
  icon?: Icon;
}

/** A search in one line: its placeholder says what can be searched. */
export function SearchField({ label, icon: FieldIcon = Search, className, placeholder, ...rest }: SearchFieldProps) {
  return (
    <span className={classNames("with-icon grow", className)}>
      <FieldIcon className="icon" />
      <Input
        type="search"
        keyboard="text"
        autoComplete="off"
        aria-label={label}
        data-touch-label={label}
        placeholder={placeholder ?? label}
        {...rest}
      />
    </span>
  );
}
