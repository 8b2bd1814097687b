import { Suspense } from "react";
import { NotBuiltPanel } from "../../pages/not-built/not-built-page.tsx";

export type CashPanel = "operations" | "drawer";

const CashOperationsPanel = NotBuiltPanel;
const CashDrawerModal = NotBuiltPanel;

const focusDelayMs = 140;

/** What the till opens from its action stack. Afterwards the scanner writes into its field again. */
export function CashPanels({ openPanel, onClose }: { openPanel: CashPanel | null; onClose: () => void }) {
  function close() {
    onClose();
    setTimeout(focusScanner, focusDelayMs);
  }
  return (
    <Suspense>
      <CashOperationsPanel open={openPanel === "operations"} onClose={close} />
      <CashDrawerModal open={openPanel === "drawer"} onClose={close} />
    </Suspense>
  );
}

function focusScanner() {
  const field = document.querySelector<HTMLElement>("[data-pos-scanner-input=true]");
  field?.focus({ preventScroll: true });
}
