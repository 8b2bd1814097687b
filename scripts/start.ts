// `npm start`: runs the application as a shop does.
import { createDesktop } from "../main/desktop/create-desktop.ts";
import { buildInterfaceIfChanged } from "./build-interface.ts";
import { assertDisplay } from "./display.ts";

assertDisplay();
await endIfOpen();
buildInterfaceIfChanged();
await import("../main/start.js");

/** An open till must not lose the interface that its window loads from. */
async function endIfOpen(): Promise<void> {
  const desktop = createDesktop();
  const isFirst = await desktop.claimSingleInstance(() => {});
  await desktop.stop();
  if (isFirst) return;
  console.log("Orvela POS is already open.");
  process.exit();
}
