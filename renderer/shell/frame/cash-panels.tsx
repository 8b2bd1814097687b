import { CashDrawerModal } from "../../pages/cash/panels/drawer-modal.tsx";
import { CashOperationsPanel } from "../../pages/cash/panels/operations-panel.tsx";
import { focusScanField } from "../../pages/till/scanner/scanner-focus.ts";

export type CashPanel = "operations" | "drawer";

const focusDelayMs = 140;

/** What the till opens from its action stack. Afterwards the scanner writes into its field again. */
export function CashPanels({ openPanel, onClose }: { openPanel: CashPanel | null; onClose: () => void }) {
  function close() {
    onClose();
    // A dialog or the lock that has opened meanwhile keeps the focus, or a PIN would be typed into the scan field.
    setTimeout(() => focusScanField({ blocked: false }), focusDelayMs);
  }
  return (
    <>
      <CashOperationsPanel open={openPanel === "operations"} onClose={close} />
      <CashDrawerModal open={openPanel === "drawer"} onClose={close} />
    </>
  );
}
