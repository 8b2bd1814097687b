import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, Modal } from "../../shell/kit/index.ts";
import type { Purchase } from "./purchase-rules.ts";

interface CancelDialogProps {
  purchase: Purchase;
  isSubmitting: boolean;
  error: string | null;
  onConfirm: () => void;
  onClose: () => void;
}

/** It can be closed while its request runs, which then still completes. */
export function CancelDialog({ purchase, isSubmitting, error, onConfirm, onClose }: CancelDialogProps) {
  const { t } = useI18n();
  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        {t("purchases.cancel.close")}
      </Button>
      <Button variant="danger" loading={isSubmitting} onClick={onConfirm}>
        {t("purchases.cancel.confirm")}
      </Button>
    </>
  );
  return (
    <Modal open size="sm" title={t("purchases.cancel.title")} error={error} footer={footer} onClose={onClose}>
      {t("purchases.cancel.description", { reference: purchase.reference })}
    </Modal>
  );
}
