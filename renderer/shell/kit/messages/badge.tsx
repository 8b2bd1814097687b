import type { ComponentProps } from "react";
import { classNames } from "../class-names.ts";

export type Tone = "neutral" | "info" | "success" | "warning" | "danger";
export type ToneName = Tone | "good" | "warn" | "bad";

export function normalizeBadgeTone(tone: ToneName): Tone {
  switch (tone) {
    case "good":
      return "success";
    case "warn":
      return "warning";
    case "bad":
      return "danger";
    default:
      return tone;
  }
}

interface BadgeProps extends ComponentProps<"span"> {
  tone?: ToneName;
  /** Without a fill, for a state that most rows have. */
  plain?: boolean;
}

/** A short state; `title` explains it where the word alone can't. */
export function Badge({ tone = "neutral", plain, className, ...rest }: BadgeProps) {
  return <span {...rest} className={classNames("badge", normalizeBadgeTone(tone), plain && "plain", className)} />;
}
