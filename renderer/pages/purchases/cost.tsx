import { useAuth } from "../../shell/contexts/auth.tsx";
import { Money } from "../../shell/kit/index.ts";

/** An amount of a purchase. Whoever may not see costs is sent 0 in their place, which must not read as a price. */
export function Cost({ cents }: { cents: number }) {
  return useAuth().can("purchases.cost.view") ? <Money cents={cents} /> : "-";
}
