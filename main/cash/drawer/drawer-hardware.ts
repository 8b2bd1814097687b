/*
 * Makes one attempt to open the cash drawer as the shop's settings say, and turns the outcome into
 * a status and a French message. The outer function deals with training mode and errors, the inner
 * one chooses the way by driver.
 */
import type { CashDrawerHardwareStatus } from "../../../shared/cash/cash-drawer.ts";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { printHtmlWithSystemPrinter } from "../../printing/jobs/print-job.ts";
import { isTrainingMode } from "../../runtime/profile.ts";
import { sendNetworkDrawerKick } from "./network-drawer.ts";

export interface CashDrawerHardwareResult {
  status: CashDrawerHardwareStatus;
  message: string;
}

// Such a driver opens the drawer with every job. The white full stop keeps it from dropping the page as empty.
const drawerDriverHtml = `<!doctype html>
<meta charset="utf-8">
<style>
@page { margin: 0; }
html, body { width: 1mm; height: 1mm; margin: 0; padding: 0; color: #fff; font-size: 1px; }
</style>
<body>.</body>
`;

/** Tries to open the drawer, once. A failure is a result, never an error. */
export async function dispatchCashDrawerHardware(settings: SettingsDetail): Promise<CashDrawerHardwareResult> {
  // Comes before any look at the settings, so training gives SIMULATED even where the driver is
  // DISABLED.
  if (isTrainingMode()) return { status: "SIMULATED", message: "Ouverture du tiroir simulée en mode formation." };
  try {
    // The await lets the catch below turn a rejected attempt into a FAILED result.
    return await driveDrawer(settings);
  } catch (error) {
    // A thrown value that is no Error, or a blank message, leads to the short text without a
    // colon.
    const reason = error instanceof Error ? error.message.trim() : "";
    return { status: "FAILED", message: reason ? `Échec ouverture tiroir : ${reason}` : "Échec ouverture tiroir." };
  }
}

async function driveDrawer({ peripheralConfig, defaultPrinter }: SettingsDetail): Promise<CashDrawerHardwareResult> {
  const drawer = peripheralConfig.cashDrawer;
  switch (drawer.driver) {
    case "DISABLED":
      return { status: "NOT_CONFIGURED", message: "Tiroir non configuré." };
    case "NETWORK_ESC_POS":
      await sendNetworkDrawerKick(drawer);
      // SENT means that the command was handed over, not that the drawer is known to have opened.
      return { status: "SENT", message: `Commande ESC/POS envoyée à ${drawer.networkHost}:${drawer.networkPort}.` };
    case "PRINTER_DRIVER": {
      const job = await printHtmlWithSystemPrinter({
        html: drawerDriverHtml,
        deviceName: defaultPrinter,
        silent: true,
      });
      return { status: "SENT", message: `Travail d’ouverture transmis au pilote ${job.printerName ?? "Windows"}.` };
    }
  }
}
