import { useBusy } from "../hooks/use-busy.ts";
import { useFailure } from "../hooks/use-failure.ts";

/** What the forms of one card share: one request at a time, and one line that says why the last one failed. */
export interface Sending {
  isBusy: boolean;
  error: string | null;
  /** Answers whether it succeeded. */
  send: (request: () => Promise<void>) => Promise<boolean>;
  clearError: () => void;
}

export function useSending(): Sending {
  const [isBusy, whileBusy] = useBusy();
  const failure = useFailure();
  return {
    isBusy,
    error: failure.text,
    clearError: () => failure.report(null),
    async send(request) {
      let hasSucceeded = false;
      await whileBusy(async () => {
        failure.report(null);
        try {
          await request();
          hasSucceeded = true;
        } catch (error) {
          failure.report(error);
        }
      });
      return hasSucceeded;
    },
  };
}
