/*
 * Draws the up and down buttons for one row of an ordered list. It moves nothing itself: a press
 * calls onMove with -1 or 1, and the caller builds the new order.
 */
import { ArrowDown, ArrowUp } from "lucide-react";
import { Button } from "../../../shell/kit/index.ts";
import type { Direction } from "../ordered-list.ts";

interface MoveButtonsProps {
  labels: { group: string; up: string; down: string };
  /** The place of the row among `count` rows. */
  index: number;
  /**
   * With a count of 3, index 2 is the last place and its down button is off.
   */
  count: number;
  disabled: boolean;
  onMove: (direction: Direction) => void;
}

export function MoveButtons({ labels, index, count, disabled, onMove }: MoveButtonsProps) {
  return (
    <fieldset className="row" aria-label={labels.group} disabled={disabled}>
      <Button
        type="button"
        variant="secondary"
        icon={ArrowUp}
        title={labels.up}
        disabled={index === 0}
        onClick={() => onMove(-1)}
      />
      <Button
        type="button"
        variant="secondary"
        icon={ArrowDown}
        title={labels.down}
        disabled={index === count - 1}
        onClick={() => onMove(1)}
      />
    </fieldset>
  );
}
