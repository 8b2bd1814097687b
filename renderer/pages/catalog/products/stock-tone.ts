import type { Tone } from "../../../shell/kit/index.ts";

/** Of a product or of one of its variants. */
export function stockToneFromStatus(status: string): Tone {
  if (status === "OUT_OF_STOCK") return "danger";
  return status === "LOW_STOCK" ? "warning" : "success";
}
