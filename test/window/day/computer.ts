// The shop's computer: the real application on an empty data directory, and a receipt printer on a private spooler.
import { expect, onTestFinished } from "vitest";
import { newDataDirectory } from "../../setup.ts";
import { startSpooler } from "../../spooler/spooler.ts";
import { drive } from "../page.ts";
import type { PowerCut } from "../power-cut.ts";
import { openApplication, type RunningApplication } from "../running-application.ts";

export async function unpackComputer(printer: string) {
  const dataDirectory = newDataDirectory();
  const spooler = await startSpooler();
  onTestFinished(spooler.stop);
  spooler.addPrinter(printer);
  let application: RunningApplication;
  let receiptsTaken = 0;

  return {
    async start(): Promise<void> {
      const started = await openApplication(dataDirectory);
      onTestFinished(async () => {
        started.kill("SIGKILL");
        await started.ended;
      });
      application = started;
      drive(started.page);
      // The first start also creates the database, which takes long on a busy machine.
      await started.page.getByRole("main").waitFor({ timeout: 90_000 });
    },

    /** Closes the window, as a user does. */
    async quit(): Promise<void> {
      await application.page.close();
      expect(await application.ended).toBe(0);
    },

    /** The service is killed (SIGKILL) at this moment of the checkout that the action starts. */
    async losePower(moment: PowerCut, action: () => Promise<void>): Promise<void> {
      await application.planPowerCut(moment);
      await action();
      expect(await application.ended).toBe("SIGKILL");
    },

    /** Waits for the next receipt, which must have these texts. Returns what a scanner reads on its paper. */
    async takeReceipt(...texts: string[]): Promise<string> {
      const pages = await spooler.takePages(printer);
      const documents = spooler.documents();
      expect(documents, "receipts printed today").toHaveLength(++receiptsTaken);
      for (const text of texts) expect(documents.at(-1)).toContain(text);
      return pages.flatMap((page) => page.scan()).join();
    },
  };
}
