/*
 * Loads what the purchases page works with in one go and hands it out together with the loading
 * state and the reload function. Until the first result is there, the lists are empty.
 */
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { service } from "../../shell/service.ts";
import { loadActiveSuppliers } from "../suppliers/active-suppliers.ts";
import { flattenProductChoices } from "./order/product-choices.ts";

/**
 * One shared object, so the empty lists keep their identity between renders and memoised work on
 * them is not repeated.
 */
const nothingYet = { purchases: [], suppliers: [], productChoices: [] };

/** The orders, and what can be ordered from whom. All three are replaced together or not at all. */
export function usePurchases() {
  const token = useToken();
  const { can } = useAuth();
  // Without the permission, the list stays empty and its request is not made, so it cannot make
  // the orders fail.
  const [readsSuppliers, readsProducts] = [can("suppliers.read"), can("products.read")];

  async function load() {
    const [purchases, suppliers, products] = await Promise.all([
      service.purchases.list({ token }),
      readsSuppliers ? loadActiveSuppliers(token) : [],
      readsProducts ? service.products.list({ token, activeOnly: true }) : [],
    ]);
    return { purchases, suppliers, productChoices: flattenProductChoices(products) };
  }

  const { data, ...latest } = useLatest(load, [token, readsSuppliers, readsProducts]);
  return { ...(data ?? nothingYet), ...latest };
}
