/** Gives the printer back to the queue. */
export type Release = () => void;

interface WaitingJob {
  /** Null for a job that opens the print dialog, where any printer can be chosen. */
  printer: string | null;
  start(): void;
}

/** Each printer takes one job at a time, in order of arrival. A dialog job runs alone, and no later job overtakes it. */
export class PrinterJobQueue {
  readonly #waiting = new Set<WaitingJob>();
  readonly #busy = new Set<string | null>();

  /** Resolves when it is the job's turn. Rejects with the signal's reason when the job gives up waiting. */
  acquire(printer: string | null, signal: AbortSignal): Promise<Release> {
    return new Promise((resolve, reject) => {
      signal.throwIfAborted();
      const cancel = () => {
        this.#waiting.delete(job);
        reject(signal.reason);
        this.#pump();
      };
      const job: WaitingJob = {
        printer,
        start: () => {
          signal.removeEventListener("abort", cancel);
          resolve(() => this.#release(printer));
        },
      };
      signal.addEventListener("abort", cancel, { once: true });
      this.#waiting.add(job);
      this.#pump();
    });
  }

  #release(printer: string | null): void {
    this.#busy.delete(printer);
    this.#pump();
  }

  #pump(): void {
    if (this.#busy.has(null)) return;
    for (const job of this.#waiting) {
      if (job.printer === null) {
        if (this.#busy.size === 0) this.#start(job);
        return;
      }
      if (!this.#busy.has(job.printer)) this.#start(job);
    }
  }

  #start(job: WaitingJob): void {
    this.#waiting.delete(job);
    this.#busy.add(job.printer);
    job.start();
  }
}
