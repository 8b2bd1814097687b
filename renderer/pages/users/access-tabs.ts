/*
 * Decides which tabs of the user administration are offered, which can be opened and which comes
 * first. All three answers are derived from the one table of rules and the caller's permission
 * check.
 */
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import type { LabelKey } from "../../../shared/translations/index.ts";
import type { Can } from "../../shell/contexts/auth.tsx";

interface TabRule {
  label: LabelKey;
  /** One of these opens the tab's content. */
  permissions: readonly PermissionKey[];
  /** Without its permission the tab has no button. The other tabs stay, and say which permission they need. */
  hides?: boolean;
}

const activationPermissions = ["activation_codes.read", "activation_codes.manage"] as const;

/**
 * The order of the entries counts: it is that of the buttons and of the search for the first tab.
 */
export const accessTabs = {
  users: { label: "users.tabs.users", permissions: ["users.read"] },
  roles: { label: "users.tabs.roles", permissions: ["roles.read"] },
  audit: { label: "users.tabs.securityLog", permissions: ["audit.read"] },
  auditLogs: { label: "users.tabs.auditLogs", permissions: ["audit.read"] },
  activation: { label: "users.tabs.activation", permissions: activationPermissions, hides: true },
  devices: {
    label: "users.tabs.devices",
    permissions: ["devices.read", "devices.manage", ...activationPermissions],
    hides: true,
  },
} as const satisfies Record<string, TabRule>;

export type AccessTab = keyof typeof accessTabs;

const tabOrder = Object.keys(accessTabs) as AccessTab[];

export const canOpenTab = (tab: AccessTab, can: Can): boolean => accessTabs[tab].permissions.some(can);

/**
 * The test is for the member, not its value, so a tab that should stay visible must leave "hides"
 * out altogether.
 */
export const shownTabs = (can: Can): AccessTab[] =>
  tabOrder.filter((tab) => !("hides" in accessTabs[tab]) || canOpenTab(tab, can));

/**
 * Without any permission it is still "users", a tab that never hides.
 */
export const initialAccessTab = (can: Can): AccessTab => tabOrder.find((tab) => canOpenTab(tab, can)) ?? "users";
