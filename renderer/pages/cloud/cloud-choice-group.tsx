import { Chips, type Choice, Segmented } from "../../shell/kit/index.ts";
import styles from "./cloud.module.css";

interface CloudChoiceGroupProps<Value extends string> {
  label: string;
  options: readonly Choice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** For a choice of what is shown; a filter has chips. */
  segmented?: boolean;
  /** The id of a line that explains the choices. */
  describedBy?: string;
}

/** Toggle buttons after their caption. Pressing the current one does nothing. */
export function CloudChoiceGroup<Value extends string>({
  label,
  options,
  value,
  onChange,
  segmented,
  describedBy,
}: CloudChoiceGroupProps<Value>) {
  const Choices = segmented ? Segmented : Chips;
  return (
    <div className={styles.choiceGroup}>
      <span className="eyebrow" aria-hidden="true">
        {label}
      </span>
      <Choices
        label={label}
        describedBy={describedBy}
        wraps
        choices={options}
        value={value}
        onValue={(chosen) => chosen !== value && onChange(chosen)}
      />
    </div>
  );
}
