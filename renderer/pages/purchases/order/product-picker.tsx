/*
 * Turns typed text, key presses, taps and scans into products handed to onAdd. The search hook
 * holds the text, the results and the highlight, while the picker keeps just whether the results
 * are shown. A highlighted or pressed result is added at once through add. Enter without a
 * highlight, and a scan made outside the field, go through addMeant, which waits for its own
 * search and sends failures to report. The parent steers the field through the focus and clear
 * functions of the ref.
 */
import { ScanBarcode, X } from "lucide-react";
import { type KeyboardEvent, type Ref, useImperativeHandle, useRef, useState } from "react";
import { longestProductList } from "../../../../shared/catalog/list-length.ts";
import { getStockStatus } from "../../../../shared/catalog/stock-status.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { TranslatedError } from "../../../shell/errors.ts";
import { money } from "../../../shell/format.ts";
import { hasGoneOn } from "../../../shell/hands.ts";
import {
  Badge,
  Button,
  EmptyState,
  Finder,
  focusField,
  InlineRecord,
  ItemName,
  SearchField,
  Section,
} from "../../../shell/kit/index.ts";
import { useStrayScan } from "../../../shell/scanner/use-stray-scan.ts";
import { statusTone } from "../../../shell/statuses.ts";
import { closeTouchKeyboardEvent, emitWindowEvent } from "../../../shell/window-events.ts";
import { choicesMeant, choicesWithCode, type ProductChoice } from "./product-choices.ts";
import { useProductSearch } from "./use-product-search.ts";

export interface ProductPickerHandle {
  /**
   * Readies the field for the next article, without covering the lines with results. Only a finger on it brings up the
   * touch keyboard: the article may as well be scanned.
   */
  focus: () => void;
  /**
   * Empties the text and hides the results, but leaves the focus where it is.
   */
  clear: () => void;
}

interface ProductPickerProps {
  ref: Ref<ProductPickerHandle>;
  /**
   * Offered while the field is empty and counted in the badge. Typed text is looked up through the
   * service instead, so an article missing here can still be found.
   */
  choices: readonly ProductChoice[];
  onAdd: (choice: ProductChoice) => void;
  /**
   * Receives failures of the search while typing as well as those of addMeant.
   */
  report: (error: unknown) => void;
}

export const stockTone = ({ stockQuantity, lowStockThreshold }: ProductChoice) =>
  statusTone("stock", getStockStatus(stockQuantity, lowStockThreshold));

/** Adds products to the order by scanner, keys or finger. */
export function ProductPicker({ ref, choices, onAdd, report }: ProductPickerProps) {
  const { t } = useI18n();
  const readsProducts = useAuth().can("products.read");
  const box = useRef<HTMLInputElement>(null);
  const [isOpen, setOpen] = useState(false);
  const search = useProductSearch(choices, report);

  // The order matters: focusing the field triggers its onFocus, which opens the results, so they
  // have to be closed afterwards.
  function focus() {
    box.current?.focus({ preventScroll: true });
    setOpen(false);
    emitWindowEvent(closeTouchKeyboardEvent);
  }
  function clear() {
    search.type("");
    setOpen(false);
  }
  // Without a dependency list the handle is renewed on each render, so the parent calls functions
  // that belong to the current search.
  useImperativeHandle(ref, () => ({ focus, clear }));

  function type(text: string) {
    search.type(text);
    setOpen(true);
  }
  function add(choice: ProductChoice) {
    onAdd(choice);
    clear();
  }

  /** Variants may share the code of their product. Then one of them has to be chosen from the results. */
  function assertOneArticle(found: readonly ProductChoice[], code: string): void {
    // Counts the articles that carry this exact code. Two variants without a barcode of their own
    // both carry that of their product, which makes two here and stops the adding.
    const named = choicesWithCode(found, code);
    if (named.length < 2) return;
    // Puts the code into the field and opens the results, so that the candidates are there to
    // choose from when the error appears.
    type(code);
    if (box.current && !hasGoneOn()) focusField(box.current);
    // One product id among all candidates means variants of a single product. Two ids mean that
    // different products share the code, which gets the other message.
    const areVariants = new Set(named.map(({ productId }) => productId)).size === 1;
    throw new TranslatedError(t(`errors.PRODUCT_SCAN_${areVariants ? "VARIANT_REQUIRED" : "AMBIGUOUS"}`));
  }

  /** A scanner's Enter comes before the search has answered. The next scan may even arrive before that answer. */
  async function addMeant(text: string, choicesOf: typeof choicesMeant) {
    // Asks the service directly, because search.results wait for a pause in typing and may still
    // answer an earlier text.
    const found = await search.find(text.trim());
    assertOneArticle(found, text);
    // Enter passes choicesMeant, which may settle for the best result if the text has a letter. A
    // scan passes choicesWithCode, so nothing but a whole code counts.
    const [meant] = choicesOf(found, text);
    // A number that finds articles without being the whole code of one gives codeNotFound. No
    // results at all give productNotFound.
    const reason = found.length > 0 ? "codeNotFound" : "productNotFound";
    if (!meant) throw new TranslatedError(t(`purchases.validation.${reason}`));
    onAdd(meant);
    // Whatever was typed or scanned into the field during the wait stays. After a stray scan the
    // field was emptied beforehand, so there is normally nothing to clear.
    if (box.current?.value === text) clear();
  }
  useStrayScan((code) => {
    // What is typed before the answer must not count for the last article.
    clear();
    focus();
    addMeant(code, choicesWithCode).catch(report);
  });

  function takeKey(event: KeyboardEvent) {
    if (event.key === "Escape") return clear();
    if (!["ArrowDown", "ArrowUp", "Enter"].includes(event.key)) return;
    // Keeps the arrows from moving the caret and Enter from its default action, such as submitting
    // a form.
    event.preventDefault();
    // Returns before the results are opened, so the up arrow alone does not bring them up.
    if (event.key === "ArrowUp") return search.move(-1);
    setOpen(true);
    if (event.key === "ArrowDown") return search.move(1);
    if (search.highlighted) add(search.highlighted);
    else if (search.text.trim()) {
      // With the text selected, the next scan replaces it instead of being appended to it while
      // the answer is awaited.
      box.current?.select();
      addMeant(search.text, choicesMeant).catch(report);
    }
  }

  return (
    <Section
      heading={t("purchases.products.quickAddTitle")}
      description={t("purchases.products.quickAddDescription")}
      actions={
        readsProducts ? (
          // A longer list comes cut, so its length says nothing.
          choices.length < longestProductList(undefined) && (
            <Badge>{t("purchases.products.targets", { count: choices.length })}</Badge>
          )
        ) : (
          <Badge tone="danger">{t("purchases.products.unavailable")}</Badge>
        )
      }
    >
      <Finder results={isOpen && <Results search={search} onAdd={add} />} onLeave={() => setOpen(false)}>
        <SearchField
          ref={box}
          label={t("purchases.products.searchAria")}
          placeholder={t("purchases.products.searchPlaceholder")}
          icon={ScanBarcode}
          disabled={!readsProducts}
          value={search.text}
          onValue={type}
          onFocus={() => setOpen(true)}
          onClick={() => setOpen(true)}
          onKeyDown={takeKey}
          action={
            <Button
              type="button"
              variant="ghost"
              icon={X}
              title={t("purchases.products.clearSearchAria")}
              hidden={search.text === ""}
              onClick={() => {
                // The press moved the focus to the button, so it goes back to the field. Using
                // type instead of clear leaves the results open on the starting list.
                box.current?.focus();
                type("");
              }}
            />
          }
        />
      </Finder>
    </Section>
  );
}

function Results({
  search,
  onAdd,
}: {
  search: ReturnType<typeof useProductSearch>;
  onAdd: (choice: ProductChoice) => void;
}) {
  const { t } = useI18n();
  const currency = useCurrency();
  // An empty list can mean that the answer is still due, so the title tells searching from nothing
  // found.
  if (search.results.length === 0) {
    return (
      <li>
        <EmptyState title={t(search.isSearching ? "purchases.products.searching" : "purchases.products.noneActive")}>
          {t("purchases.products.refineSearch")}
        </EmptyState>
      </li>
    );
  }
  // The highlight is compared by identity, which works because the hook picks it out of this same
  // results array.
  return search.results.map((choice) => (
    <InlineRecord
      key={choice.key}
      name={<ItemName>{choice.name}</ItemName>}
      detail={choice.sku ?? choice.barcode ?? t("purchases.products.noSkuBarcode")}
      current={choice === search.highlighted}
      onPoint={() => search.point(choice)}
      onPress={() => onAdd(choice)}
    >
      <Badge tone={stockTone(choice)}>{t("purchases.products.stock", { count: choice.stockQuantity })}</Badge>
      <span className="money">
        {t("purchases.products.salePrice", { price: money(choice.salePriceCents, currency) })}
      </span>
    </InlineRecord>
  ));
}
