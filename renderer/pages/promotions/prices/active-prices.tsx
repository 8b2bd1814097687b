/*
 * Shows a searchable, paged card of promotional prices fetched from the service. Query and page
 * sit in one state object, written by both the search field and the pager, and they are inputs of
 * the request. Its outcome selects the body of the card: an error with a retry, the price list, or
 * an empty state that also serves for loading.
 */
import { Tags } from "lucide-react";
import { useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { applicationErrorMessage, errorMessage } from "../../../shell/errors.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Card, EmptyState, ErrorLine, SearchField } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { PriceList } from "./price-list.tsx";
import styles from "./prices.module.css";

const typingRestMs = 200;
const pricesRequestTimeoutMs = 10_000;

/** The service that is running is older than the interface. */
const needsRestart = (error: unknown) =>
  typeof service.promotions.listActivePrices !== "function" ||
  applicationErrorMessage(error)?.includes("No handler registered for 'promotions:list-active-prices'");

/** Every item that a running promotion targets, once for each offer. */
export function ActivePromotionPrices() {
  const { t, language } = useI18n();
  const token = useToken();
  // Query and page change together: typing sets the page back to 1, so a search begun on page 4
  // asks for the first page of its own results.
  const [{ query, page }, setSearch] = useState({ query: "", page: 1 });
  // Blanks alone do not count as a search: they get no typing delay, and an empty reply then reads
  // as "empty" and not as "no match".
  const isSearching = query.trim() !== "";
  const { data, error, isLoading, reload } = useLatest(
    () => service.promotions.listActivePrices({ token, page, query }),
    [token, page, query, language],
    {
      delayMs: isSearching ? typingRestMs : 0,
      timeoutMs: pricesRequestTimeoutMs,
      timeoutText: t("promotions.prices.timeout"),
    },
  );

  function content() {
    if (error) {
      const text = needsRestart(error) ? t("promotions.prices.restartRequired") : errorMessage(error);
      return <ErrorLine onRetry={reload}>{text}</ErrorLine>;
    }
    if (data?.items.length) {
      return (
        <PriceList
          label={t("promotions.tabs.products")}
          prices={data}
          busy={isLoading}
          onPage={(next) => setSearch({ query, page: next })}
        />
      );
    }
    // Reached both before data arrives and when a page has no items, so isLoading decides first
    // which title is true.
    const empty = isSearching ? "promotions.prices.noMatch" : "promotions.prices.empty";
    return <EmptyState icon={Tags} title={t(isLoading ? "promotions.prices.loading" : empty)} />;
  }

  return (
    <Card
      heading={t("promotions.tabs.products")}
      actions={
        <div className={styles.search}>
          <SearchField
            label={t("promotions.targets.productSearch")}
            maxLength={180}
            value={query}
            onValue={(text) => setSearch({ query: text, page: 1 })}
          />
        </div>
      }
    >
      {content()}
    </Card>
  );
}
