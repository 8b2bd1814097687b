import { useEffect } from "react";
import { useSearchParams } from "react-router";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { type SearchedList, useOpenRecord } from "../../shell/hooks/use-open-record.ts";
import { service } from "../../shell/service.ts";
import type { CustomerDetail } from "./records.ts";

/** The customer whose card is open. The address names it, so that the way back from a sale leads to it again. */
export function useSelectedCustomer(list: SearchedList, search: readonly string[]) {
  const token = useToken();
  const canReadHistory = useAuth().can("customers.history.view");
  const [address, setAddress] = useSearchParams();
  const firstId = address.get("customerId");
  const [opened, open] = useOpenRecord(list, search, list.items[0], firstId ? { id: firstId } : undefined);
  const id = opened?.id ?? null;

  async function load(customerId: string): Promise<CustomerDetail> {
    const [customer, summary, history] = await Promise.all([
      service.customers.getById({ token, customerId }),
      service.customers.summary({ token, customerId }),
      canReadHistory ? service.customers.history({ token, customerId, limit: 20 }) : null,
    ]);
    return { customer, summary, history };
  }
  const detail = useLatest(id ? () => load(id) : null, [token, id, canReadHistory], { forgets: true });

  // The menu leads to the page's bare address, also while it is open.
  useEffect(() => {
    if (id && address.get("customerId") !== id)
      setAddress({ ...Object.fromEntries(address), customerId: id }, { replace: true });
  }, [id, address, setAddress]);

  return {
    ...detail,
    id,
    select: (customerId: string) => open({ id: customerId }),
  };
}
