/*
 * Takes one process from its arguments to the moment it may exit. A transition host runs only its
 * own short path; any other process sets up logging, claims the single instance and opens the
 * startup window before it imports the rest of the service. The desktop's last-window event and
 * the process signals all lead to quit, and runApplication stays pending until that has ended.
 */
import { getDesktop } from "../desktop/desktop.ts";
import { isPackagedRun } from "../runtime/profile.ts";
import { technicalLogger } from "../runtime/technical-log.ts";
import { registerGlobalProcessErrorHandlers } from "./process-failures.ts";
import { openStartupTransition, releaseTransitionHost } from "./profile-switch/startup-transition.ts";
import { runRuntimeTransitionHost } from "./profile-switch/transition-host.ts";
import { cleanupStaleRuntimeTransitions, getRuntimeTransitionHostRequest } from "./profile-switch/transition-state.ts";
import { quit, whenEnded } from "./quit.ts";
import { focusExistingWindow, getMainWindow } from "./window/main-window.ts";

/** Runs the application and resolves when the process can exit. */
export async function runApplication(appVersion: string): Promise<void> {
  // Checked first, because a host runs beside the main process and must not claim the single
  // instance.
  const hostRequest = getRuntimeTransitionHostRequest();
  if (hostRequest) return runRuntimeTransitionHost(hostRequest);

  technicalLogger.configureRuntimeMetadata({ appVersion, isPackaged: isPackagedRun() });
  registerGlobalProcessErrorHandlers();
  void technicalLogger.info({
    category: "lifecycle",
    event: "application.starting",
    message: "Orvela POS is starting.",
    data: { dataLocation: dataLocation() },
  });
  const desktop = getDesktop();
  desktop.onHelperGone(({ type, reason, exitCode, serviceName, name }) => {
    void technicalLogger.error({
      category: "process",
      event: "desktop.child_process_gone",
      message: "A process of the desktop ended unexpectedly.",
      data: { type, reason, exitCode, serviceName, name },
    });
  });
  const isFirst = await desktop.claimSingleInstance(() => focusExistingWindow(getMainWindow()));
  if (!isFirst) {
    console.log("Orvela POS is already open.");
    // Earlier entries were logged without waiting, so they are flushed before the process stops.
    await technicalLogger.flush();
    return desktop.stop();
  }
  desktop.onLastWindowClosed(() => void quit());
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP", "SIGBREAK"] as const) process.on(signal, () => void quit());
  await cleanupStaleRuntimeTransitions();
  const transition = openStartupTransition();
  // The promise is handed on only after the import below. Without this handler, a rejection in the
  // meantime would count as unhandled; startPrimaryApplication still receives it.
  transition.catch(() => {});
  // Most of the service is imported here, while the window opens.
  const { startPrimaryApplication, handleStartupFailure } = await import("./startup.ts");
  await startPrimaryApplication(transition).catch(handleStartupFailure);
  await whenEnded();
  // Comes after the end, so that a start closed before it was ready also lets its host go.
  await releaseTransitionHost();
}

function dataLocation(): "temporary-override" | "user-data" | "development-root" {
  if (process.env.ORVELA_POS_DATA_DIR) return "temporary-override";
  return isPackagedRun() ? "user-data" : "development-root";
}
