import { useState } from "react";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import { paymentMethodIcons } from "../../../shell/statuses.ts";

/** A provider's logo takes the place of the method's icon, unless it can't be shown. */
export function PaymentMethodIcon({ method, logoSrc }: { method: PaymentMethod; logoSrc?: string }) {
  const [broken, setBroken] = useState<string | null>(null);
  const MethodIcon = paymentMethodIcons[method];
  if (!logoSrc || logoSrc === broken) return <MethodIcon className="icon" />;
  return (
    <img className="icon" src={logoSrc} alt="" decoding="async" draggable={false} onError={() => setBroken(logoSrc)} />
  );
}
