/*
 * Turns the dialog recorded in the till's state into the component that shows it. TillDialogs
 * reads that one value from the store, and OpenDialog picks the component by its kind, handing on
 * what the kind carries, such as a line's key or a payment's index. Opening and closing are thus
 * changes of state, not of this component.
 */
import type { ReactElement } from "react";
import { selectService } from "./catalog/catalog-actions.ts";
import { CatalogSheet } from "./catalog/catalog-sheet.tsx";
import { ServicePicker } from "./catalog/service-picker.tsx";
import { PaymentRemovalDialog } from "./payment/payment-summary.tsx";
import { QuickCustomerDialog } from "./quick-actions/quick-customer-dialog.tsx";
import { ClearTicketDialog, ReturnGuard } from "./recovery/clear-dialogs.tsx";
import { RecoveryDialog } from "./recovery/recovery-dialog.tsx";
import { SuspendedList } from "./recovery/suspended-list.tsx";
import { SuspensionDialog } from "./recovery/suspension-dialog.tsx";
import type { Dialog } from "./store/state.ts";
import { closeDialog } from "./store/till.ts";
import { useTill, useTillValue } from "./store/use-till.ts";
import { LineEditor } from "./ticket/line-editor.tsx";

export function TillDialogs() {
  const dialog = useTillValue((state) => state.dialog);
  // A falsy value is handed to React as it is, and React then draws nothing.
  return dialog && <OpenDialog dialog={dialog} />;
}

function OpenDialog({ dialog }: { dialog: Dialog }): ReactElement {
  const till = useTill();
  // There is no default: under strict null checks, the declared return type makes the compiler
  // reject a kind without a case.
  switch (dialog.kind) {
    case "catalog":
      return <CatalogSheet />;
    case "services":
      return <ServicePicker onSelect={(service) => selectService(till, service)} onClose={() => closeDialog(till)} />;
    case "line":
      return <LineEditor lineKey={dialog.key} />;
    case "removePayment":
      return <PaymentRemovalDialog index={dialog.index} />;
    case "clear":
      return <ClearTicketDialog />;
    case "returnGuard":
      return <ReturnGuard />;
    case "suspension":
      return <SuspensionDialog next={dialog.next} />;
    case "suspendedList":
      return <SuspendedList />;
    case "recovery":
      return <RecoveryDialog inspected={dialog.inspected} />;
    case "quickCustomer":
      return <QuickCustomerDialog />;
  }
}
