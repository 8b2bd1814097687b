import type { Bridge } from "../../bridge/types.ts";
import type { Operations } from "../../main/operations.ts";

declare global {
  interface Window {
    orvelaPOS: Bridge<Operations>;
  }
}

/** The page's only way to the service. */
export const service = window.orvelaPOS;
