/*
 * Saves changes to a store's settings. The update is parsed and compared with the stored settings
 * to find the permissions it needs, then written and recorded in the audit log as a state before
 * and after. Reading, writing and logging share one transaction. A change to one mobile money
 * provider or to their order is worked out on the stored document, so the caller needn't send the
 * rest.
 */
import { createHash } from "node:crypto";
import {
  emptyMobileMoneyAccount,
  type MobileMoneyConfig,
  maxMobileMoneyProviders,
  parseMobileMoneyConfigJson,
  stringifyMobileMoneyConfig,
} from "../../../shared/settings/mobile-money-config.ts";
import { stringifyPeripheralConfig } from "../../../shared/settings/peripheral-config.ts";
import { parseReceiptConfigJson, stringifyReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import type { SettingsDetail, SettingsUpdate } from "../../../shared/settings/settings.ts";
import { settingsUpdateRequiredPermissions } from "../../../shared/settings/settings-permissions.ts";
import { getDatabaseClient, transaction } from "../../database/client.ts";
import { AppError } from "../../runtime/errors.ts";
import { nameHere } from "../../runtime/named-places.ts";
import { writeAuditLog } from "../audit/audit.ts";
import { forbidden } from "../identity.ts";
import { requireAuth } from "../session/session.ts";
import { canEditSetting } from "./settings.ts";
import { settingsSchema, type ValidatedSettings } from "./settings-schema.ts";
import {
  hideableRoutes,
  loadSettingsRow,
  mapSettings,
  type SettingsRow,
  unique,
  withReceiptFlags,
} from "./stored-settings.ts";

/** Each setting that changes needs its own permission; an update that changes nothing writes nothing. */
export function updateSettings(token: string, settings: SettingsUpdate): SettingsDetail {
  // The session is checked before the payload, so a caller without `settings.read` gets the
  // permission error even for invalid input.
  const session = requireAuth(token, "settings.read");
  const update = settingsSchema.parse(settings);
  return transaction(() => {
    const { storeId, userId } = session;
    const before = loadSettingsRow(storeId);
    const shown = mapSettings(before);
    // The update is compared with the settings as callers see them, not with the raw row. A page
    // can therefore send back what it was given without needing more rights.
    const needed = settingsUpdateRequiredPermissions(shown, update);
    if (!needed.every((key) => canEditSetting(session, key))) {
      throw forbidden("Permission insuffisante pour modifier ce réglage.");
    }
    // An empty list also passes the permission check above, so this return is what keeps such an
    // update out of the audit log.
    if (needed.length === 0) return shown;

    writeSettings(before, update);
    // `shown` has null for a foreign logo, so the same path typed again differs from it and gets
    // here.
    if (update.logoPath && update.logoPath !== shown.logoPath) nameHere(update.logoPath);
    // Read again because the write touches both the store and its settings, and the log and the
    // caller should get what is now stored.
    const after = loadSettingsRow(storeId);
    writeAuditLog({
      storeId,
      userId,
      action: "settings.updated",
      entityType: "CompanySettings",
      entityId: before.id,
      before: auditSnapshot(before),
      after: auditSnapshot(after),
    });
    return mapSettings(after);
  });
}

/**
 * Relies on `db.update` leaving a column as it is when its value is undefined.
 */
function writeSettings(row: SettingsRow, update: ValidatedSettings): void {
  // These two are instructions for changing the mobile money document. Their result is written as
  // `mobileMoneyConfig`.
  const { mobileMoneyProvider: _, mobileMoneyProviderOrder: __, ...fields } = update;
  const { receiptConfig, peripheralConfig, paymentQuickAmountsCents, enabledPaymentMethods } = fields;
  // A receipt document in the update carries its own values for these two flags.
  const flags = {
    showCashierOnReceipt: receiptConfig?.content.showCashier ?? fields.showCashierOnReceipt,
    showTaxOnReceipt: receiptConfig?.content.showTaxDetails ?? fields.showTaxOnReceipt,
  };
  // The flags go into the document that was sent, or else into the stored one, so that columns and
  // document agree.
  const receipt = withReceiptFlags(receiptConfig ?? parseReceiptConfigJson(row.receiptConfig), flags);
  // A document in the update fills both flags, so this covers it too.
  const isReceiptTouched = flags.showCashierOnReceipt !== undefined || flags.showTaxOnReceipt !== undefined;
  // May throw, so it runs before the first write.
  const mobileMoney = changeMobileMoney(parseMobileMoneyConfigJson(row.mobileMoneyConfig), update);

  const db = getDatabaseClient();
  // `mapSettings` reads the currency from the store. The settings row gets its own copy below.
  if (fields.currency) db.update("Store", { id: row.storeId }, { currency: fields.currency });
  // `flags` comes after `fields`, so a receipt document wins over flags sent beside it.
  const columns = {
    ...fields,
    ...flags,
    receiptConfig: isReceiptTouched ? stringifyReceiptConfig(receipt) : undefined,
    peripheralConfig: peripheralConfig && stringifyPeripheralConfig(peripheralConfig),
    mobileMoneyConfig: mobileMoney && stringifyMobileMoneyConfig(mobileMoney),
    paymentQuickAmountsCents: paymentQuickAmountsCents && JSON.stringify(unique(paymentQuickAmountsCents)),
    enabledPaymentMethods: enabledPaymentMethods && JSON.stringify(unique(enabledPaymentMethods)),
    autoHideSidebarRoutes: fields.autoHideSidebarRoutes && JSON.stringify(hideableRoutes(fields.autoHideSidebarRoutes)),
  };
  db.update("CompanySettings", { id: row.id }, columns);
}

/** The new document, or undefined when the update leaves mobile money alone. */
function changeMobileMoney(stored: MobileMoneyConfig, update: ValidatedSettings): MobileMoneyConfig | undefined {
  // The schema lets at most one of the three through, so the order of these checks doesn't matter.
  if (update.mobileMoneyProvider) return putProvider(stored, update.mobileMoneyProvider);
  if (update.mobileMoneyProviderOrder) return reorderProviders(stored, update.mobileMoneyProviderOrder);
  return update.mobileMoneyConfig;
}

function putProvider(
  { accounts, providers }: MobileMoneyConfig,
  { provider, account }: NonNullable<ValidatedSettings["mobileMoneyProvider"]>,
): MobileMoneyConfig {
  // Names are compared without regard to case. The provider's own entry is skipped, so it can be
  // saved again under the same name.
  const name = provider.name.toLocaleLowerCase();
  if (providers.some((other) => other.id !== provider.id && other.name.toLocaleLowerCase() === name)) {
    throw new AppError("MOBILE_MONEY_NAME_EXISTS", "Un réseau Mobile Money porte déjà ce nom.");
  }
  // The limit holds for new ids only. With a full list, an existing provider can still be changed.
  const isNew = !providers.some(({ id }) => id === provider.id);
  if (isNew && providers.length >= maxMobileMoneyProviders) {
    throw new AppError("MOBILE_MONEY_NETWORK_LIMIT", "Maximum 50 réseaux Mobile Money.");
  }
  // A known provider keeps its place and a new one goes last. The account is replaced as a whole.
  return {
    accounts: { ...accounts, [provider.id]: account },
    providers: isNew
      ? [...providers, provider]
      : providers.map((other) => (other.id === provider.id ? provider : other)),
  };
}

function reorderProviders({ accounts, providers }: MobileMoneyConfig, order: readonly string[]): MobileMoneyConfig {
  // With a, b and c stored, "a, b, b" and "a, b, x" both give two providers and are refused. The
  // length of `order` is checked as well, because "a, b, c, c" would still give three.
  const ordered = unique(order).flatMap((id) => providers.find((provider) => provider.id === id) ?? []);
  if (order.length !== providers.length || ordered.length !== providers.length) {
    throw new AppError(
      "MOBILE_MONEY_ORDER_INVALID",
      "La liste des réseaux a changé. Rechargez les paramètres avant de réordonner.",
    );
  }
  return { accounts, providers: ordered };
}

/**
 * The summary is keyed by id, so the order is logged as a list of its own and a move can be seen.
 */
function auditSnapshot(row: SettingsRow) {
  const { id, storeId, mobileMoneyConfig, ...settings } = mapSettings(row);
  return {
    ...settings,
    mobileMoneyConfig: mobileMoneyConfigAuditSummary(mobileMoneyConfig),
    mobileMoneyProviderOrder: mobileMoneyConfig.providers.map((provider) => provider.id),
  };
}

/** Images are too large for the audit log, so it gets their digests. */
function mobileMoneyConfigAuditSummary({ accounts, providers }: MobileMoneyConfig) {
  return Object.fromEntries(
    providers.map(({ id, name, enabled, iconDataUrl }) => {
      // A provider may have no account yet. It is logged with the empty one.
      const { merchantNumber, merchantPhone, qrCodeDataUrl } = accounts[id] ?? emptyMobileMoneyAccount;
      const qrCode = { hasQrCode: qrCodeDataUrl !== null, qrCodeSha256: digestOf(qrCodeDataUrl) };
      return [id, { name, merchantNumber, merchantPhone, ...qrCode, iconSha256: digestOf(iconDataUrl), enabled }];
    }),
  );
}

/**
 * Hashes the text of the data URL, not the decoded image. Null stays null.
 */
const digestOf = (image: string | null) => image && createHash("sha256").update(image).digest("hex");
