// In a development run, the development script starts the service and restarts it on request.
import { AppError } from "../../runtime/errors.ts";
import type { RuntimeTransition } from "./transition-state.ts";

/** The message to the development script, which restarts the service after this process has ended. */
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
