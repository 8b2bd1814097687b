import { ScanBarcode } from "lucide-react";
import { useEffectEvent, useRef, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, FiltersButton, SearchField, submitOnly } from "../../../shell/kit/index.ts";
import { useStrayScan } from "../../../shell/scanner/use-stray-scan.ts";

interface ProductSearchFormProps {
  onType: (query: string) => void;
  onSubmit: (query: string) => void;
  /** Takes a code that was scanned beside this field. True when it is to be searched. */
  onScan: (code: string) => Promise<boolean>;
  filterCount: number;
  areFiltersOpen: boolean;
  onFiltersOpen: (isOpen: boolean) => void;
}

export function ProductSearchForm(props: ProductSearchFormProps) {
  const { onType, onSubmit, onScan, filterCount, areFiltersOpen, onFiltersOpen } = props;
  const { t } = useI18n();
  const [text, setText] = useState("");
  const field = useRef<HTMLInputElement>(null);
  /** What was typed or scanned last counts. */
  const newest = useRef("");

  function type(next: string) {
    newest.current = next;
    setText(next);
    onType(next.trim());
  }
  function submit() {
    onSubmit(text.trim());
    // The next code that is scanned takes the place of this one. After a press on the button, the field would take the
    // focus back, and the touch keyboard would cover the products.
    if (field.current === document.activeElement) field.current?.select();
  }
  // Another product may have been opened while the code was looked up.
  const submitNow = useEffectEvent(onSubmit);
  // The next product may be scanned while the button that has saved the last one still has the focus.
  useStrayScan(async (code) => {
    newest.current = code;
    const isMeant = await onScan(code);
    if (!isMeant || newest.current !== code) return;
    setText(code);
    submitNow(code.trim());
  });
  return (
    <form className="row" onSubmit={submitOnly(submit)}>
      <SearchField
        ref={field}
        label={t("products.search.placeholder")}
        unit={<ScanBarcode className="icon" />}
        value={text}
        onValue={type}
      />
      <Button variant="secondary">{t("common.actions.search")}</Button>
      <FiltersButton count={filterCount} isOpen={areFiltersOpen} onOpen={onFiltersOpen}>
        {t("products.filters.title")}
      </FiltersButton>
    </form>
  );
}
