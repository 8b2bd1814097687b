/*
 * Draws a short state as a span whose classes carry its tone, after folding the alternative tone
 * words into the five of `Tone`.
 */
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";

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
    // What is left is a `Tone` already: "info" stays "info".
    default:
      return tone;
  }
}

/** A short state; `title` explains it where the word alone can't. */
export function Badge({ tone = "neutral", className, ...rest }: ComponentProps<"span"> & { tone?: ToneName }) {
  return <span {...rest} className={classNames("badge", normalizeBadgeTone(tone), className)} />;
}
