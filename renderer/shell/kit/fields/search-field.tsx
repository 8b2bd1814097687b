import { Search } from "lucide-react";
import { useState } from "react";
import { longestSearch } from "../../../../shared/searchable.ts";
import { classNames } from "../class-names.ts";
import { Input, type InputProps } from "./input.tsx";

interface SearchFieldProps extends InputProps {
  /** Read by screen readers and shown above the touch keyboard. */
  label: string;
  /** The field has the focus for the scanner's sake: the touch keyboard opens once the field is pressed. */
  waitsForScan?: boolean;
}

/** A search in one line: its placeholder says what can be searched. A code can be scanned into it. */
export function SearchField({ label, className, keyboard = "text", waitsForScan, ...rest }: SearchFieldProps) {
  const [isPressed, setPressed] = useState(false);
  return (
    <span className={classNames("grow", className)}>
      <Input
        type="search"
        icon={Search}
        keyboard={waitsForScan && !isPressed ? "off" : keyboard}
        takesCodes
        maxLength={longestSearch}
        aria-label={label}
        data-touch-label={label}
        placeholder={label}
        onPointerDown={() => setPressed(true)}
        {...rest}
      />
    </span>
  );
}
