import type { CSSProperties } from "react";

/** Hands values to the style sheets: `style={cssVariables({ across: 4 })}` sets `--across`. */
export function cssVariables(values: Readonly<Record<string, string | number | undefined>>): CSSProperties {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [`--${name}`, value]));
}
