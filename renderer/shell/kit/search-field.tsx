import { Search } from "lucide-react";
import { classNames } from "./class-names.ts";
import { Input, type InputProps } from "./input.tsx";

interface SearchFieldProps extends InputProps {
  /** Read by screen readers and shown above the touch keyboard. */
  label: string;
}

/** A search in one line: its placeholder says what can be searched. A code can be scanned into it. */
export function SearchField({ label, className, ...rest }: SearchFieldProps) {
  return (
    <span className={classNames("grow", className)}>
      <Input
        type="search"
        icon={Search}
        keyboard="text"
        takesCodes
        aria-label={label}
        data-touch-label={label}
        placeholder={label}
        {...rest}
      />
    </span>
  );
}
