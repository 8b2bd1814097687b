import { ChevronLeft, ChevronRight } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useExistingPage } from "../../shell/hooks/use-existing-page.ts";
import { Button } from "../../shell/kit/index.ts";

interface PageTurnerProps {
  page: number;
  totalPages: number;
  /** The pages count products, while the rows are their variants or offers. */
  byProduct?: boolean;
  busy?: boolean;
  onPage: (page: number) => void;
}

/** A narrow pager, for lists of which only the number of pages is known. */
export function PageTurner({ page, totalPages, byProduct, busy, onPage }: PageTurnerProps) {
  const { t } = useI18n();
  useExistingPage(page, totalPages, onPage);
  const look = { type: "button", variant: "secondary", size: "sm" } as const;
  return (
    <div className="row small">
      <span className="grow" aria-live="polite">
        {t(byProduct ? "promotions.targets.productPage" : "promotions.targets.page", { page, totalPages })}
      </span>
      <Button
        {...look}
        icon={ChevronLeft}
        title={t("common.actions.previous")}
        disabled={busy || page <= 1}
        onClick={() => onPage(page - 1)}
      />
      <Button
        {...look}
        icon={ChevronRight}
        title={t("common.actions.next")}
        disabled={busy || page >= totalPages}
        onClick={() => onPage(page + 1)}
      />
    </div>
  );
}
