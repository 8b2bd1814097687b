// Printing and previewing the receipts of past sales and returns.
import { Eye } from "lucide-react";
import { useState } from "react";
import { useRuntimeMode } from "./contexts/runtime-mode.tsx";
import { usePrintToast } from "./contexts/toast.tsx";
import { useAction } from "./hooks/use-action.ts";
import type { Failure } from "./hooks/use-failure.ts";
import { Button, type ButtonProps } from "./kit/index.ts";

export type ReceiptPrinting = ReturnType<typeof useReceiptPrinting>;

/** A page prints one receipt at a time. Without `failure`, the reason of a failed print is a toast. */
export function useReceiptPrinting(failure?: Failure) {
  const notifyPrinted = usePrintToast();
  const { isBusy, run } = useAction(failure);
  const [printingId, setPrintingId] = useState<string | null>(null);

  /** The state and the press of the button that prints the receipt of this record. */
  return (id: string, print: () => Promise<{ warningCode?: string }>, done: string) => ({
    disabled: isBusy,
    loading: isBusy && printingId === id,
    onClick: () =>
      run(async () => {
        setPrintingId(id);
        notifyPrinted(await print(), done);
      }),
  });
}

interface PreviewButtonProps extends ButtonProps {
  failure?: Failure;
  onPreview: () => Promise<unknown>;
}

/** Is offered in the training profile only. */
export function PreviewButton({ failure, onPreview, ...rest }: PreviewButtonProps) {
  const previewing = useAction(failure);
  if (!useRuntimeMode().isTraining) return null;
  return (
    <Button
      variant="secondary"
      icon={Eye}
      {...rest}
      loading={previewing.isBusy}
      onClick={() => previewing.run(onPreview)}
    />
  );
}
