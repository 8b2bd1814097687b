import {
  type BuiltInMobileMoneyProviderId,
  isBuiltInMobileMoneyProviderId,
  normalizeMobileMoneyConfig,
} from "../../../shared/settings/mobile-money-config.ts";
import airtelMoney from "./logos/airtel-money.svg";
import eMola from "./logos/e-mola.svg";
import mKesh from "./logos/m-kesh.svg";
import mPesa from "./logos/m-pesa.svg";
import mtnMomo from "./logos/mtn-momo.svg";

export interface DisplayedProvider {
  id: string;
  name: string;
  enabled: boolean;
  /** Empty for a provider of the shop's own that has no icon. */
  logoSrc: string;
}

// Monograms of our own: the networks' logos are their trademarks.
const logos: Record<BuiltInMobileMoneyProviderId, string> = {
  "m-kesh": mKesh,
  "e-mola": eMola,
  "mtn-momo": mtnMomo,
  "m-pesa": mPesa,
  "airtel-money": airtelMoney,
};

/** Every provider in the shop's order, the disabled ones too. A missing or damaged document gives the built-in ones. */
export function getMobileMoneyProviders(config: unknown): DisplayedProvider[] {
  return normalizeMobileMoneyConfig(config).providers.map(({ id, name, enabled, iconDataUrl }) => ({
    id,
    name,
    enabled,
    logoSrc: isBuiltInMobileMoneyProviderId(id) ? logos[id] : (iconDataUrl ?? ""),
  }));
}
