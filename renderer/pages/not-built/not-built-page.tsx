/*
 * Fills the place of a page that is not available yet with a translated notice.
 */
import { Construction } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { EmptyState } from "../../shell/kit/index.ts";

/** Stands for every page that is still to come. */
export function NotBuiltPage() {
  return (
    <main className="page">
      <NotBuilt />
    </main>
  );
}

/**
 * Has no main element of its own, so it can also stand inside a page that already has one.
 */
export function NotBuilt() {
  const { t } = useI18n();
  return (
    <EmptyState icon={Construction} title={t("common.notAvailable")} className="grow">
      {t("common.soon")}
    </EmptyState>
  );
}
