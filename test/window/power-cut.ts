// Loaded into the application's process by `startApplication`. It does nothing until a test plans a power cut.
// A kill from outside could not hit a moment that lasts less than a millisecond.

export type PowerCut = "while the sale is being written" | "just after the sale is committed";

process.once("message", async (moment: PowerCut) => {
  const { dieOnInsertInto } = await import("../fixtures/crash.ts");
  const { getDatabaseClient } = await import("../../main/database/client.ts");
  const { defaultStore } = await import("../../main/sales/recovery/record-store.ts");
  const countSales = () => getDatabaseClient().count("Sale");
  const salesBefore = countSales();
  // The sale, its lines and its payments are written before the stock moves.
  if (moment === "while the sale is being written") dieOnInsertInto("StockMovement");
  // The first thing that follows the commit is a write to the ticket's file.
  else defaultStore.faultInjector = () => countSales() > salesBefore && process.kill(process.pid, "SIGKILL");
  process.send?.("planned");
});
