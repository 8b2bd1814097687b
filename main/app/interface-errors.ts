// Writes the page's errors to the technical log, rate-limited so that an error in a loop cannot fill it.
import { z } from "zod";
import { interfaceErrorEvents } from "../../shared/runtime/interface-errors.ts";
import { now } from "../runtime/clock.ts";
import { AppError } from "../runtime/errors.ts";
import { type TechnicalLogger, technicalLogger } from "../runtime/technical-log.ts";

/**
 * A field over its limit makes the whole report fail; nothing is cut to fit. The message is
 * trimmed before its length is checked, so one made only of spaces fails as well.
 */
const rendererErrorSchema = z.object({
  event: z.enum(interfaceErrorEvents),
  message: z.string().trim().min(1).max(2000),
  stack: z.string().max(8000).optional(),
  route: z.string().max(300).optional(),
  module: z.string().max(120).optional(),
});
export type RendererErrorReport = z.input<typeof rendererErrorSchema>;

/**
 * The limit applies to each page on its own: 20 reports pass within a window and the 21st is
 * refused.
 */
const limit = 20;
const windowMs = 60_000;

interface ReporterOptions {
  logger?: Pick<TechnicalLogger, "error">;
  /** Milliseconds since the epoch. */
  now?: () => number;
}

export function createRendererErrorReporter(options: ReporterOptions = {}) {
  const { logger = technicalLogger, now: time = () => now().getTime() } = options;
  // Keyed by page number. An entry stays until its page reports again or `clear` removes it.
  const windows = new Map<number, { startedAt: number; count: number }>();

  async function report(page: number, input: RendererErrorReport): Promise<{ ok: true }> {
    const parsed = rendererErrorSchema.safeParse(input);
    if (!parsed.success) throw new AppError("RENDERER_LOG_INVALID", "Rapport renderer invalide.");
    // Counted only after validation, so an invalid report uses up none of the page's allowance.
    countReport(page);
    const { event, message, stack, route, module } = parsed.data;
    const error = new Error(message);
    // Replaces the stack that `new Error` has just recorded, which would point to this function
    // and not to the page's code.
    if (stack !== undefined) error.stack = stack;
    const data = { page, route, module };
    await logger.error({ source: "renderer", category: "renderer", event, message, error, data });
    return { ok: true };
  }

  function countReport(page: number): void {
    const current = windows.get(page);
    // The window is fixed and starts with its first report. If that came at 0 ms, a report at 59
    // 999 ms still counts towards it, and one at 60 000 ms opens a new window with a count of 0.
    const window = current && time() - current.startedAt < windowMs ? current : { startedAt: time(), count: 0 };
    if (window.count >= limit) throw new AppError("RENDERER_LOG_RATE_LIMITED", "Trop de rapports renderer.");
    window.count++;
    windows.set(page, window);
  }

  // Without a page number, the counts of all pages are forgotten.
  function clear(page?: number): void {
    if (page === undefined) windows.clear();
    else windows.delete(page);
  }

  return { report, clear };
}

export const rendererErrorReporter = createRendererErrorReporter();
