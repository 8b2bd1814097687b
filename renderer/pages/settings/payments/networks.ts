// The mobile-money document while it is being edited. It stays as typed: normalizing would drop a network without a name.
import {
  emptyMobileMoneyAccount,
  isBuiltInMobileMoneyProviderId,
  isMobileMoneyAccountConfigured,
  type MobileMoneyConfig,
  type MobileMoneyMerchantAccount,
  type MobileMoneyProvider,
  normalizeMobileMoneyConfig,
} from "../../../../shared/settings/mobile-money-config.ts";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { isSameValue } from "../../../shell/same-value.ts";

/** A provider with the shop's account there. The two are saved together. */
export interface Network {
  provider: MobileMoneyProvider;
  account: MobileMoneyMerchantAccount;
}

export interface NetworkChange {
  provider?: Partial<MobileMoneyProvider>;
  account?: Partial<MobileMoneyMerchantAccount>;
}

export const networksOf = ({ providers, accounts }: MobileMoneyConfig): Network[] =>
  providers.map((provider) => ({ provider, account: accounts[provider.id] ?? emptyMobileMoneyAccount }));

export const findNetwork = (config: MobileMoneyConfig, id: string): Network | undefined =>
  networksOf(config).find(({ provider }) => provider.id === id);

export const providerIdsOf = (config: MobileMoneyConfig): string[] => config.providers.map(({ id }) => id);

/** It stays hidden from the till until the user has filled it in and chooses to show it. */
export const newNetwork = (): Network => ({
  provider: { id: `custom-${crypto.randomUUID()}`, name: "", enabled: false, iconDataUrl: null },
  account: emptyMobileMoneyAccount,
});

/** Replaces the network at its place, or adds it at the end. */
export function withNetwork(config: MobileMoneyConfig, { provider, account }: Network): MobileMoneyConfig {
  const index = providerIdsOf(config).indexOf(provider.id);
  return {
    accounts: { ...config.accounts, [provider.id]: account },
    providers: index < 0 ? [...config.providers, provider] : config.providers.with(index, provider),
  };
}

export function withNetworkChange(config: MobileMoneyConfig, id: string, change: NetworkChange): MobileMoneyConfig {
  const network = findNetwork(config, id);
  if (!network) return config;
  return withNetwork(config, {
    provider: { ...network.provider, ...change.provider },
    account: { ...network.account, ...change.account },
  });
}

/** Takes one network from the saved document. A network that was never saved goes. */
export function withSavedNetwork(config: MobileMoneyConfig, saved: MobileMoneyConfig, id: string): MobileMoneyConfig {
  const network = findNetwork(saved, id);
  if (network) return withNetwork(config, network);
  const { [id]: _removed, ...accounts } = config.accounts;
  return { accounts, providers: config.providers.filter((provider) => provider.id !== id) };
}

/** The named providers come first, and the others follow in their present order. */
export function applyMobileMoneyProviderOrder(config: MobileMoneyConfig, ids: readonly string[]): MobileMoneyConfig {
  const rank = ({ id }: MobileMoneyProvider) => (ids.includes(id) ? ids.indexOf(id) : ids.length);
  return { ...config, providers: config.providers.toSorted((a, b) => rank(a) - rank(b)) };
}

/** What keeps the network from being saved. */
export function networkProblem({ provider, account }: Network): LabelKey | null {
  if (provider.name.trim() === "") return "settings.pos.mobileMoney.nameRequired";
  if (!isBuiltInMobileMoneyProviderId(provider.id) && !provider.iconDataUrl)
    return "settings.pos.mobileMoney.iconRequired";
  return provider.enabled && !isMobileMoneyAccountConfigured(account) ? "settings.pos.mobileMoney.phoneRequired" : null;
}

/** Whether the saved document holds what was sent, apart from the tidying that every save does. */
export function mobileMoneyProviderSaveApplied(saved: MobileMoneyConfig, { provider, account }: Network): boolean {
  const stored = findNetwork(saved, provider.id);
  const expected = normalizeMobileMoneyConfig({ providers: [provider], accounts: { [provider.id]: account } });
  return stored !== undefined && isSameValue(stored, findNetwork(expected, provider.id));
}
