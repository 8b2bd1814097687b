import type { SettingsEditor } from "../use-settings-editor.ts";
import { MobileMoneySettings } from "./mobile-money-settings.tsx";
import { PaymentMethodsCard } from "./payment-methods-card.tsx";
import { QuickAmountsCard } from "./quick-amounts-card.tsx";

/** Each block is saved by itself, and the changes of the others stay pending. */
export function PaymentsSection({ editor }: { editor: SettingsEditor }) {
  return (
    <>
      <QuickAmountsCard editor={editor} />
      <PaymentMethodsCard editor={editor} />
      <MobileMoneySettings editor={editor} />
    </>
  );
}
