/*
 * Checks the functions that edit the mobile-money draft: what blocks a save, how one network is
 * taken back, how an order is applied and when a reply counts as saved. The tests can share one
 * default config because these functions do not change the config they are given.
 */
import { expect, test } from "vitest";
import {
  emptyMobileMoneyAccount,
  normalizeMobileMoneyConfig,
} from "../../../../shared/settings/mobile-money-config.ts";
import {
  applyMobileMoneyProviderOrder,
  mobileMoneyProviderSaveApplied,
  type Network,
  type NetworkChange,
  networkProblem,
  newNetwork,
  providerIdsOf,
  withNetwork,
  withNetworkChange,
  withSavedNetwork,
} from "./networks.ts";

const saved = normalizeMobileMoneyConfig();
/**
 * An enabled M-Pesa with an empty account, so that each case names only what differs.
 */
const builtIn = ({ provider, account }: NetworkChange): Network => ({
  provider: { id: "m-pesa", name: "M-Pesa", enabled: true, iconDataUrl: null, ...provider },
  account: { ...emptyMobileMoneyAccount, ...account },
});

// Only the first problem is reported: a new network lacks both name and icon, and the name comes
// first. The second case becomes a custom network through its id alone.
test.each<[Network, string | null]>([
  [newNetwork(), "nameRequired"],
  [builtIn({ provider: { id: "custom-12345678" } }), "iconRequired"],
  [builtIn({ account: { merchantPhone: " " } }), "phoneRequired"],
  [builtIn({ provider: { enabled: false } }), null],
])("what keeps a network from being saved (case %#)", (network, problem) => {
  expect(networkProblem(network)).toBe(problem && `settings.pos.mobileMoney.${problem}`);
});

test("taking one network back leaves the edits of the others, and removes a network that was never saved", () => {
  const added = newNetwork();
  const edited = withNetworkChange(saved, "e-mola", { account: { merchantPhone: "86" } });
  const draft = withNetwork(withNetwork(edited, builtIn({ provider: { enabled: false } })), added);
  expect(withSavedNetwork(withSavedNetwork(draft, saved, "m-pesa"), saved, added.provider.id)).toEqual(edited);
});

test("an order skips unknown and repeated ids, and keeps the rest behind it", () => {
  // "m-pesa" ranks 0 by its first place and "e-mola" ranks 2. The others all rank 4, the length of
  // the list, and the stable sort keeps their order.
  const ordered = applyMobileMoneyProviderOrder(saved, ["m-pesa", "gone", "e-mola", "m-pesa"]);
  expect(providerIdsOf(ordered)).toEqual(["m-pesa", "e-mola", "m-kesh", "mtn-momo", "airtel-money"]);
});

test("a save counts when the reply holds what was sent, trimmed", () => {
  const sent = builtIn({ account: { merchantPhone: " 97 " } });
  const stored = withNetwork(saved, builtIn({ account: { merchantPhone: "97" } }));
  expect(mobileMoneyProviderSaveApplied(stored, sent)).toBe(true);
  expect(mobileMoneyProviderSaveApplied(saved, sent)).toBe(false);
  // A network that the reply does not contain at all counts as not saved.
  expect(mobileMoneyProviderSaveApplied(saved, newNetwork())).toBe(false);
});
