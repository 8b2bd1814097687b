import type { interfaceErrorEvents } from "../../shared/runtime/interface-errors.ts";
import { service } from "./service.ts";

type ErrorEvent = (typeof interfaceErrorEvents)[number];

let registered = false;

/** Reports what no screen handles; false when that is done already. */
export function registerRendererErrorHandlers(): boolean {
  if (registered) return false;
  registered = true;
  window.addEventListener("error", ({ error, message }) =>
    reportRendererError("window.error", error ?? message, { module: "window" }),
  );
  window.addEventListener("unhandledrejection", ({ reason }) =>
    reportRendererError("unhandledrejection", reason, { module: "promise" }),
  );
  return true;
}

/** Writes a failure of the page into the service's log, without waiting and without ever failing itself. */
export function reportRendererError(
  event: ErrorEvent,
  error: unknown,
  context: { module?: string; stack?: string } = {},
): void {
  const details = safeErrorDetails(error);
  const stack = context.stack ?? details.stack;
  const report = {
    event,
    message: details.message,
    stack: stack?.slice(0, 8000),
    route: currentRoute(),
    module: context.module?.slice(0, 120),
  };
  // A page without its bridge still has to show its way back, and a report about a failed report would fail as well.
  service?.logging.reportRendererError(report).catch(() => {});
}

export function safeErrorDetails(error: unknown): { message: string; stack?: string } {
  if (error instanceof Error) {
    const message = [error.message, error.name].find((text) => text.trim()) ?? "Renderer error";
    return { message: message.slice(0, 2000), stack: error.stack };
  }
  const isText = typeof error === "string" && error.trim() !== "";
  return { message: isText ? error.slice(0, 2000) : "Unhandled renderer error" };
}

/** Without its query, which may name people and codes. */
function currentRoute(): string {
  return location.hash.split("?", 1)[0]?.slice(0, 300) ?? "";
}
