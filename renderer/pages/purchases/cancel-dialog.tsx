/*
 * Asks for confirmation before a purchase order is cancelled, then sends the cancellation. On
 * success the dialog closes and the caller receives the order as the service returned it; a
 * failure goes to the caller's onRefused, and the dialog has an error line of its own. The busy
 * state comes from outside, so it is shared with the caller's other changes to orders.
 */
import { useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Busy } from "../../shell/hooks/use-busy.ts";
import { useDialogFailure } from "../../shell/hooks/use-failure.ts";
import { Button, Modal } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import type { Purchase } from "./purchase-rules.ts";

interface CancelDialogProps {
  purchase: Purchase;
  /** One order is changed at a time. */
  sharedBusy: Busy;
  onCancelled: (order: Purchase) => Promise<void>;
  onRefused: (error: unknown) => void;
  onClose: () => void;
}

/** It can be closed while its request runs, which then still completes. */
export function CancelDialog({ purchase, sharedBusy, onCancelled, onRefused, onClose }: CancelDialogProps) {
  const { t } = useI18n();
  const token = useToken();
  const failure = useDialogFailure();
  const cancelling = useAction(failure, sharedBusy);

  const cancel = () =>
    cancelling.run(
      async () => {
        const order = await service.purchases.cancel({ token, purchase: { purchaseId: purchase.id } });
        // Closing comes before the caller's follow-up work is awaited, so the dialog doesn't stay
        // open until that has finished.
        onClose();
        await onCancelled(order);
      },
      { done: t("purchases.toasts.cancelled"), onFailure: onRefused },
    );

  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        {t("purchases.cancel.close")}
      </Button>
      <Button variant="danger" loading={cancelling.isBusy} onClick={cancel}>
        {t("purchases.cancel.confirm")}
      </Button>
    </>
  );
  return (
    <Modal open size="sm" title={t("purchases.cancel.title")} error={failure.text} footer={footer} onClose={onClose}>
      {t("purchases.cancel.description", { reference: purchase.reference })}
    </Modal>
  );
}
