// The sections of the settings page, and who may see and change each of them.

import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { canEditSettingsPermission } from "../../../shared/settings/settings-permissions.ts";
import type { Can } from "../../shell/contexts/auth.tsx";

interface SectionPermissions {
  read: PermissionKey;
  /** Each of these opens some of the section's fields. */
  edit: readonly PermissionKey[];
  /** What can be done in the section without changing a setting. */
  actions?: readonly PermissionKey[];
}

/** In the order of the tabs. */
const sections = {
  general: {
    read: "settings.general.read",
    edit: ["settings.general.identity.update", "settings.general.currency.update", "settings.general.language.update"],
  },
  receipt: {
    read: "settings.receipt.read",
    edit: [
      "settings.receipt.appearance.update",
      "settings.receipt.logo.update",
      "settings.receipt.content.update",
      "settings.receipt.messages.update",
      "settings.receipt.scannable_code.update",
    ],
  },
  print: {
    read: "settings.peripherals.read",
    edit: [
      "settings.peripherals.printer.update",
      "settings.peripherals.label_printer.update",
      "settings.peripherals.scanner.update",
      "settings.peripherals.cash_drawer.update",
      "settings.peripherals.keyboard.update",
    ],
    actions: ["settings.peripherals.printer.test", "cash_drawer.open"],
  },
  pos: { read: "settings.pos.read", edit: ["settings.pos.products.update"] },
  payments: {
    read: "settings.payments.read",
    edit: [
      "settings.payments.quick_amounts.update",
      "settings.payments.methods.update",
      "settings.payments.mobile_money.accounts.update",
      "settings.payments.mobile_money.providers.update",
      "settings.payments.mobile_money.order.update",
    ],
  },
  interface: {
    read: "settings.interface.read",
    edit: [
      "settings.interface.sidebar.update",
      "settings.interface.session.update",
      "settings.interface.keyboard.update",
    ],
  },
  backup: {
    read: "settings.backup.read",
    edit: ["settings.backup.automatic.update"],
    actions: ["backup.create", "backup.restore"],
  },
  apiCloud: { read: "cloud_api.read", edit: [] },
  updates: {
    read: "settings.updates.read",
    edit: [],
    actions: ["settings.updates.check", "settings.updates.download", "settings.updates.install"],
  },
  advanced: { read: "settings.advanced.read", edit: [], actions: ["logs.export"] },
} satisfies Record<string, SectionPermissions>;

export type SectionId = keyof typeof sections;

const permissionsOf = (section: SectionId): SectionPermissions => sections[section];
const canEditAny = (can: Can, keys: readonly PermissionKey[] = []) =>
  keys.some((key) => canEditSettingsPermission(can, key));

export const canAccessSettingsSection = (can: Can, section: SectionId): boolean =>
  can("settings.read") && can(permissionsOf(section).read);

export const reachableSections = (can: Can): SectionId[] =>
  (Object.keys(sections) as SectionId[]).filter((section) => canAccessSettingsSection(can, section));

export const canEditSection = (can: Can, section: SectionId): boolean => canEditAny(can, permissionsOf(section).edit);

/** Whether the user can neither change nor start anything in a section that is open to them. */
export const isReadOnlySection = (can: Can, section: SectionId): boolean =>
  !canEditSection(can, section) && !canEditAny(can, permissionsOf(section).actions);

/** The payments section saves each of its blocks separately. */
export const hasSectionSave = (section: SectionId): boolean =>
  section !== "payments" && permissionsOf(section).edit.length > 0;
