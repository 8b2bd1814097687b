/*
 * Gives the shop a year of stock movements that ends before the first day of sales. Each shelf is
 * filled once, even if fewer movements were asked for, and random shelves take the remaining ones.
 * The final writeCounts matters because fillSales builds its own Shelves from the database.
 */
import { now } from "../../main/runtime/clock.ts";
import { addDays, dayOf, startOfDay } from "../../shared/days.ts";
import { type Filling, spread } from "./filling.ts";
import { Shelves } from "./shelves.ts";

/** The year before the sales: every shelf filled once, then deliveries, losses and counts. */
export function fillStock(filling: Filling): void {
  const { size, random } = filling;
  const shelves = new Shelves(filling);
  const count = Math.max(size.movements, shelves.all.length);
  const today = dayOf(now());
  const at = spread(startOfDay(addDays(today, -size.days - 365)), startOfDay(addDays(today, -size.days)), count);
  for (const [index, shelf] of shelves.all.entries()) {
    shelves.move(shelf, random.between(20, 80), { createdAt: at(index) });
  }
  for (let index = shelves.all.length; index < count; index++) {
    const shelf = random.of(shelves.all);
    const createdAt = at(index);
    // Only shelves with 20 or more lose stock, at most 12 at a time, so at least 8 remain.
    if (shelf.stock < 20) shelves.move(shelf, random.between(20, 60), { createdAt });
    else {
      const reason = random.of(["Inventaire", "Casse", "Périmé"]);
      shelves.move(shelf, -random.between(1, 12), { createdAt, type: "ADJUSTMENT", reason });
    }
  }
  shelves.writeCounts();
}
