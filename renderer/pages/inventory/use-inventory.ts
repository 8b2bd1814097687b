import { useEffect, useLayoutEffect, useRef } from "react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { service } from "../../shell/service.ts";
import { type MovementSearch, movementPageSize, movementPayload } from "./movements.ts";
import { type InventoryTarget, overviewSelectedTargets } from "./stock-targets.ts";

/** A large shop has thousands of alerts, of which the page shows a few and the number. */
export const alertLimit = 200;

const noTargets: readonly InventoryTarget[] = [];

/**
 * The figures, alerts and journal for a search. Each needs a permission of its own, so each shows its own answer: a
 * cashier who may not read the journal still sees the stock. The first of `wantedKeys` that is set is the panel's target.
 */
export function useInventory(search: MovementSearch, wantedKeys: readonly string[]) {
  const token = useToken();
  const { can } = useAuth();
  // What has been selected since the last search is asked for too when others change the stock, or it would be closed.
  const wanted = useRef(wantedKeys);
  useLayoutEffect(() => {
    wanted.current = wantedKeys;
  });
  function loadOverview() {
    const selectedTargets = overviewSelectedTargets([...wanted.current, search.targetKey]);
    return service.stock.getInventoryOverview({ token, query: search.query, selectedTargets });
  }
  const overview = useLatest(loadOverview, [token, search]);
  const alerts = useLatest(
    can("stock.low_stock.read") ? () => service.stock.getLowStockProducts({ token, limit: alertLimit }) : null,
    [token, search],
  );
  const journal = useLatest(
    can("stock.movements.read")
      ? () => service.stock.getMovements({ token, ...movementPayload(search, movementPageSize) })
      : null,
    [token, search],
  );

  const targets = overview.data?.targets ?? noTargets;
  const panelKey = wantedKeys.find(Boolean);
  const target = targets.find(({ key }) => key === panelKey);

  // The overview holds only the first targets of a large shop: one that is missing is asked for, once.
  const missingKey = overview.data && !target ? panelKey : undefined;
  const { reload } = overview;
  useEffect(() => {
    if (missingKey) void reload();
  }, [missingKey, reload]);

  return {
    overview: overview.data,
    alerts: alerts.data,
    journal: journal.data,
    targets,
    target,
    error: overview.error ?? alerts.error ?? journal.error,
    isLoading: overview.isLoading || alerts.isLoading || journal.isLoading,
  };
}
