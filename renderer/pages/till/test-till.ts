// The till without its page, asking a whole service: for tests of what it does with money.
import { expect, vi } from "vitest";
import { table } from "../../../bridge/table.ts";
import { allPermissionKeys } from "../../../shared/access/permission-catalog.ts";
import { type Translate, translate } from "../../../shared/translations/index.ts";
import type { TestShop } from "../../../test/shop.ts";
import { startTill } from "./store/start-till.ts";
import { createTill, type Till } from "./store/till.ts";
import { flattenProducts } from "./ticket/sellable.ts";
import { addSellable } from "./ticket/ticket-actions.ts";
import { isPriceAwaited } from "./ticket/totals.ts";

// These stubs are set when the module loads and stand in for the browser. Whatever key is asked
// for, the stored value is "fr", the language that `t` uses below.
vi.stubGlobal("localStorage", { getItem: () => "fr" });
vi.stubGlobal("document", { documentElement: { lang: "fr" }, querySelector: () => null });
// True means that no listener cancelled the event, so `submitPanel` reports that nothing typed was
// refused.
vi.stubGlobal("window", { dispatchEvent: () => true });

const t: Translate = (key, ...parameters) => translate("fr", key, ...parameters);

/**
 * Polls every 5 ms and fails the test after 10 seconds; the store's own `until` has no time limit.
 */
const until = (condition: () => unknown) =>
  vi.waitFor(() => expect(condition()).toBeTruthy(), { interval: 5, timeout: 10_000 });

/** The till of a cashier who may do everything. */
export async function openTestTill(shop: TestShop, token = shop.signInWith(allPermissionKeys)): Promise<Till> {
  // Builds the service's groups and methods from the bridge table, each sending its payload over
  // its own channel. `Object.fromEntries` loses the method types, hence the cast.
  const service = Object.fromEntries(
    Object.entries(table).map(([group, methods]) => [
      group,
      Object.fromEntries(
        Object.entries(methods).map(([method, { channel }]) => [
          method,
          (payload: unknown) => shop.requestUnchecked(channel, payload),
        ]),
      ),
    ]),
  ) as unknown as Till["service"];
  const settings = await service.settings.getRuntime({ token });
  const nothing = () => {};
  const outside = {
    notify: nothing,
    confirm: async () => true,
    navigate: nothing,
    refreshUser: async () => {},
    refocusScanner: nothing,
  };
  // `can` ignores the token's permissions, so with a narrower token only the shop can refuse.
  const till = createTill({ service, token, t, ...outside }, { settings, can: () => true, isLocked: false });
  startTill(till);
  // Needs an open cash session in the shop, or this wait times out.
  await until(() => till.get().cashSession && till.get().recovery.status !== "asking");
  return till;
}

/**
 * Adds every sellable of the product, without going through `enqueueScan`.
 */
export async function scan(till: Till, productId: string): Promise<void> {
  const product = await till.service.products.get({ token: till.token, id: productId });
  for (const sellable of flattenProducts([product])) addSellable(till, sellable);
}

export const quoted = (till: Till) => until(() => !isPriceAwaited(till.get()));
