import { searchable } from "../../../shared/searchable.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { promotionDisplayStatus, scopeLabel, triggerLabel } from "./labels.ts";
import type { Promotion } from "./records.ts";

export interface PromotionFilters {
  query: string;
  /** "ALL" or a display status. */
  status: string;
  /** "ALL" or a trigger. */
  trigger: string;
}

export const defaultFilters: PromotionFilters = { query: "", status: "ACTIVE", trigger: "ALL" };

export function filterPromotions(promotions: readonly Promotion[], filters: PromotionFilters, t: Translate) {
  const query = searchable(filters.query);
  const searchedText = ({ name, description, scope, triggerType }: Promotion) =>
    searchable([name, description, scopeLabel(scope, t), triggerLabel(triggerType, t)].filter(Boolean).join(" "));
  return promotions.filter(
    (promotion) =>
      ["ALL", promotionDisplayStatus(promotion)].includes(filters.status) &&
      ["ALL", promotion.triggerType].includes(filters.trigger) &&
      searchedText(promotion).includes(query),
  );
}
