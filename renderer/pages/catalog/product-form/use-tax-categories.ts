import { useMemo } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useRuntimeSettings } from "../../../shell/contexts/runtime-settings.tsx";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { service } from "../../../shell/service.ts";
import type { TaxCategoryOption } from "../records.ts";

export interface TaxCategories {
  options: readonly TaxCategoryOption[];
  state: "loading" | "ready" | "unavailable";
  /** Whether the shop charges taxes: only then must a treatment be chosen. */
  isEnabled: boolean;
  error: unknown;
}

const none: readonly TaxCategoryOption[] = [];

/** What product and service forms offer as tax treatments. While they are not `needed`, nothing is asked. */
export function useTaxCategories(needed = true): TaxCategories {
  const token = useToken();
  const isEnabled = useRuntimeSettings().settings?.taxesEnabled ?? true;
  const { data, error } = useLatest(needed ? () => service.taxes.getProductTaxCategoryOptions({ token }) : null, [
    token,
    needed,
  ]);
  return useMemo(
    () => ({ options: data ?? none, state: error ? "unavailable" : data ? "ready" : "loading", isEnabled, error }),
    [data, error, isEnabled],
  );
}
