/*
 * Gives the history rows and the detail card the same buttons for a return. The receipt buttons
 * call the service themselves and turn a failed call into a translated error, while the cancel
 * button only hands its return to `onCancel` and leaves the request to the page.
 */
import type { ReactNode } from "react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, type ButtonProps } from "../../shell/kit/index.ts";
import { PreviewButton, type ReceiptPrinting } from "../../shell/receipts.tsx";
import { service } from "../../shell/service.ts";
import type { ReturnHeading } from "./records.ts";
import { explainRefusal } from "./return-messages.ts";

/** What the page lets its parts do with a return. */
export interface ReturnActions {
  printing: ReceiptPrinting;
  onOpen: (returnId: string) => void;
  onCancel: (cancelled: ReturnHeading) => void;
  onNew: () => void;
}

interface ReceiptButtonsProps {
  returnId: string;
  printing: ReceiptPrinting;
  /**
   * Spreading it when it is left out adds no props, so the preview button then keeps its own look.
   */
  previewLook?: ButtonProps;
  printLook: ButtonProps;
  /** The label of the print button. */
  children: ReactNode;
}

export function ReceiptButtons({ returnId: id, printing, previewLook, printLook, children }: ReceiptButtonsProps) {
  const { t } = useI18n();
  const token = useToken();
  // `explainRefusal` throws again, so the promise still rejects and a failed preview is not taken
  // for a finished one.
  const preview = () => service.returns.previewReturnReceipt({ token, id }).catch(explainRefusal(t));
  const print = () => service.returns.printReturnReceipt({ token, id }).catch(explainRefusal(t));
  return (
    <>
      <PreviewButton {...previewLook} onPreview={preview}>
        {t("returns.actions.preview")}
      </PreviewButton>
      <Button {...printLook} {...printing(id, print, t("returns.toasts.printed"))}>
        {children}
      </Button>
    </>
  );
}

export function CancelReturnButton({ of, onCancel }: { of: ReturnHeading } & Pick<ReturnActions, "onCancel">) {
  const { t } = useI18n();
  // `useAuth` stands first so that the hook runs on every render; behind the status test it would
  // be skipped for some returns.
  if (!useAuth().can("returns.cancel") || of.status !== "COMPLETED") return null;
  return (
    <Button variant="danger" size="sm" onClick={() => onCancel(of)}>
      {t("returns.actions.cancel")}
    </Button>
  );
}
