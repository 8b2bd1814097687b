import { Banknote, Building2, CreditCard, Receipt, Smartphone, Star } from "lucide-react";
import { useState } from "react";
import type { PaymentMethod } from "../../../../shared/settings/payment-methods.ts";
import type { Icon } from "../../../shell/kit/index.ts";

export const methodIcons: Record<PaymentMethod, Icon> = {
  CASH: Banknote,
  CARD: CreditCard,
  MOBILE_MONEY: Smartphone,
  BANK_TRANSFER: Building2,
  LOYALTY_POINTS: Star,
  CUSTOMER_CREDIT: Receipt,
};

/** A provider's logo takes the place of the method's icon, unless it can't be shown. */
export function PaymentMethodIcon({ method, logoSrc }: { method: PaymentMethod; logoSrc?: string }) {
  const [broken, setBroken] = useState<string | null>(null);
  const MethodIcon = methodIcons[method];
  if (!logoSrc || logoSrc === broken) return <MethodIcon className="icon" />;
  return <img className="icon" src={logoSrc} alt="" draggable={false} onError={() => setBroken(logoSrc)} />;
}
