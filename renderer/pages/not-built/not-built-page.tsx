import { Construction } from "lucide-react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { EmptyState, Modal } from "../../shell/kit/index.ts";

/** Stands for every page that is still to come. */
export function NotBuiltPage() {
  return (
    <main className="page">
      <NotBuilt />
    </main>
  );
}

export function NotBuiltPanel({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n();
  return (
    <Modal open={open} title={t("common.notAvailable")} size="sm" onClose={onClose}>
      <NotBuilt />
    </Modal>
  );
}

export function NotBuilt() {
  const { t } = useI18n();
  return (
    <EmptyState icon={Construction} title={t("common.notAvailable")} className="grow">
      {t("common.soon")}
    </EmptyState>
  );
}
