import { AppError } from "../../runtime/errors.ts";
import { jobFailed, PrinterJobError, printerError } from "./job-errors.ts";

const silentPrintTimeoutMs = 30_000;
const dialogPrintTimeoutMs = 120_000;

/** The one deadline of a print job. Its first failure is the job's failure, and interrupts the step under way. */
export class PrinterJobScope {
  readonly #abort = new AbortController();
  readonly signal = this.#abort.signal;
  readonly #interrupted = Promise.withResolvers<never>();
  readonly #silent: boolean;
  readonly #deadline: number;
  readonly #timer: NodeJS.Timeout;
  #isSubmitted = false;

  constructor(silent: boolean) {
    const timeoutMs = silent ? silentPrintTimeoutMs : dialogPrintTimeoutMs;
    this.#silent = silent;
    this.#deadline = performance.now() + timeoutMs;
    this.#timer = setTimeout(() => this.fail(this.#timeoutError()), timeoutMs);
    // Between two steps nobody waits for it.
    this.#interrupted.promise.catch(() => {});
  }

  /** A step that ends after the deadline fails, even if its operation succeeded. */
  async step<T>(operation: () => Promise<T>): Promise<T> {
    this.#checkActive();
    try {
      return await Promise.race([operation(), this.#interrupted.promise]);
    } finally {
      this.#checkActive();
    }
  }

  /** The step that hands the document to the printer: from here on a failure can't prove that nothing was printed. */
  submit<T>(send: () => Promise<T>): Promise<T> {
    return this.step(() => {
      this.#isSubmitted = true;
      return send();
    });
  }

  fail(error: AppError): void {
    if (this.signal.aborted) return;
    const failure = this.toJobError(error);
    this.#interrupted.reject(failure);
    this.#abort.abort(failure);
  }

  toJobError(error: unknown): PrinterJobError {
    if (error instanceof PrinterJobError) return error;
    const cause = error instanceof AppError ? error : jobFailed(error instanceof Error ? error.message : undefined);
    return new PrinterJobError(cause, this.#isSubmitted ? "UNKNOWN" : "NOT_SENT");
  }

  /** After this no further step starts, and late events change nothing. */
  finish(): void {
    clearTimeout(this.#timer);
    this.fail(jobFailed("Ce travail d’impression est terminé."));
  }

  #checkActive(): void {
    // The timer is late when the event loop was busy.
    if (performance.now() >= this.#deadline) this.fail(this.#timeoutError());
    this.signal.throwIfAborted();
  }

  #timeoutError(): AppError {
    if (!this.#isSubmitted) {
      return printerError(
        "PRINTER_PREPARATION_TIMEOUT",
        "Le délai d’attente ou de préparation de l’impression est dépassé. Aucun travail n’a été envoyé à Windows.",
      );
    }
    return this.#silent
      ? printerError(
          "PRINTER_TIMEOUT",
          "Windows n’a pas confirmé le travail dans le délai autorisé. Vérifiez la file d’impression et le papier avant de réimprimer.",
        )
      : printerError(
          "PRINTER_DIALOG_TIMEOUT",
          "Le dialogue d’impression Windows a dépassé le délai autorisé. Vérifiez la file d’impression et le papier avant de réimprimer.",
        );
  }
}
