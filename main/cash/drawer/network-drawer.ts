// A drawer that hangs on a network receipt printer opens with the printer's ESC/POS pulse command.
import { connect } from "node:net";
import type { PeripheralConfig } from "../../../shared/settings/peripheral-config.ts";

type DrawerConfig = PeripheralConfig["cashDrawer"];

const networkTimeoutMs = 2500;

/** ESC p m t1 t2: m chooses the connector pin, and both times count in steps of 2 ms. */
const cashDrawerKickCommand = ({ pin, pulseOnMs, pulseOffMs }: DrawerConfig): Uint8Array =>
  Uint8Array.of(0x1b, 0x70, pin === 5 ? 1 : 0, Math.ceil(pulseOnMs / 2), Math.ceil(pulseOffMs / 2));

/** Succeeds when the command is written and our side is closed. Some printers never close theirs. */
export function sendNetworkDrawerKick(config: DrawerConfig): Promise<void> {
  return new Promise((resolve, reject) => {
    const { networkHost: host, networkPort: port } = config;
    if (!host) throw new Error("L’adresse réseau de l’imprimante ESC/POS est obligatoire.");
    const socket = connect({ host, port, noDelay: true });
    const timer = setTimeout(
      () => socket.destroy(new Error("Délai de connexion au tiroir dépassé.")),
      networkTimeoutMs,
    );
    socket.on("error", reject);
    socket.on("close", () => clearTimeout(timer));
    socket.on("finish", resolve);
    // Printers answer with status bytes. Left unread, these would reset the connection, and the command could be lost.
    socket.resume();
    socket.end(cashDrawerKickCommand(config));
  });
}
