/*
 * Narrows a list of promotions by status, trigger and search text, all of which must match, and
 * holds the defaults that a reset returns to.
 */
import { searchFor } from "../../../shared/searchable.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { scopeLabel, triggerLabel } from "./labels.ts";
import type { Promotion } from "./records.ts";

export interface PromotionFilters {
  query: string;
  /** "ALL", "EXPIRED" or a stored status. */
  status: string;
  /** "ALL" or a trigger. */
  trigger: string;
}

export const defaultFilters: PromotionFilters = { query: "", status: "ACTIVE", trigger: "ALL" };

export function filterPromotions(promotions: readonly Promotion[], filters: PromotionFilters, t: Translate) {
  const isFound = searchFor(filters.query);
  // Expiry outranks the stored status: a promotion stored as ACTIVE with the state EXPIRED matches
  // "EXPIRED" and "ALL" but not "ACTIVE". The search also covers translated labels, so its matches
  // depend on the language.
  return promotions.filter(
    (promotion) =>
      ["ALL", promotion.state === "EXPIRED" ? "EXPIRED" : promotion.status].includes(filters.status) &&
      ["ALL", promotion.triggerType].includes(filters.trigger) &&
      isFound(
        promotion.name,
        promotion.description,
        scopeLabel(promotion.scope, t),
        triggerLabel(promotion.triggerType, t),
      ),
  );
}
