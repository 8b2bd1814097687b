import { ListFilter, ScanBarcode } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, SearchField, submitOnly } from "../../../shell/kit/index.ts";

const restMs = 250;

interface ProductSearchFormProps {
  /** At each change of the text. */
  onTyping: () => void;
  /** When the typing rests. */
  onTyped: (query: string) => void;
  /** Enter, as scanners send it too, or the button. */
  onSubmit: (query: string) => void;
  areFiltersOpen: boolean;
  onFiltersToggle: () => void;
}

/** Keeps the text to itself while it is typed, so that a keystroke draws this line and nothing else of the page. */
export function ProductSearchForm(props: ProductSearchFormProps) {
  const { onTyping, onTyped, onSubmit, areFiltersOpen, onFiltersToggle } = props;
  const { t } = useI18n();
  const [text, setText] = useState("");
  const field = useRef<HTMLInputElement>(null);
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(rest.current), []);

  function type(next: string) {
    setText(next);
    onTyping();
    clearTimeout(rest.current);
    rest.current = setTimeout(() => onTyped(next.trim()), restMs);
  }
  function submit() {
    clearTimeout(rest.current);
    onSubmit(text.trim());
    // The next code that is scanned takes the place of this one.
    field.current?.select();
  }
  return (
    <form className="row" onSubmit={submitOnly(submit)}>
      <SearchField
        ref={field}
        label={t("products.search.placeholder")}
        unit={<ScanBarcode className="icon" />}
        value={text}
        onText={type}
      />
      <Button variant="secondary">{t("common.actions.search")}</Button>
      <Button
        type="button"
        variant="secondary"
        icon={ListFilter}
        aria-expanded={areFiltersOpen}
        onClick={onFiltersToggle}
      >
        {t("products.filters.title")}
      </Button>
    </form>
  );
}
