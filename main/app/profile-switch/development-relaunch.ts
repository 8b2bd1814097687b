// In a development run the tool that serves the interface also starts the service, and starts it again on request.
import { AppError } from "../../runtime/errors.ts";
import type { RuntimeTransition } from "./transition-state.ts";

/** What the development tool is told; it starts the service once more when this process has ended. */
export interface DevelopmentRelaunch {
  relaunch: RuntimeTransition;
}

export function assertDevelopmentRelaunchPossible(): void {
  if (!process.connected) {
    throw new AppError(
      "DEVELOPMENT_RELAUNCH_UNAVAILABLE",
      "La relance du serveur de développement est indisponible. Redémarrez-le à la main.",
    );
  }
}

export function scheduleDevelopmentRelaunch(transition: RuntimeTransition): void {
  const message: DevelopmentRelaunch = { relaunch: transition };
  process.send?.(message);
}
