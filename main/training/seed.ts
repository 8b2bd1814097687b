import type { Row } from "../../schema/tables.ts";
import { paymentMethodCodes } from "../../shared/settings/payment-methods.ts";
import { defaultPeripheralConfigJson } from "../../shared/settings/peripheral-config.ts";
import { defaultQuickAmountsCents } from "../../shared/settings/settings.ts";
import { defaultAutoHideSidebarRoutes } from "../../shared/settings/sidebar-routes.ts";
import { getDatabaseClient, transaction } from "../database/client.ts";
import { isTrainingMode } from "../runtime/profile.ts";
import { ensureTrainingAccounts, hashTrainingSecrets } from "./accounts.ts";

const oldestFirst = { orderBy: { createdAt: "asc", id: "asc" } } as const;
const local = { syncStatus: "TRAINING_LOCAL" } as const;

/** Seeds the training profile's database with a fictitious shop. Does nothing in production. */
export async function ensureTrainingSeedData(): Promise<void> {
  if (!isTrainingMode()) return;
  const secrets = await hashTrainingSecrets();
  transaction(() => {
    const db = getDatabaseClient();
    const store = db.one("Store", { code: "MAIN" }) ?? db.get("Store", {}, oldestFirst);
    isolateShop(store, !hasDataset(store.id));
    ensureTrainingAccounts(store.id, secrets);
  });
}

/** The dataset's audit entry is written last, so it marks a complete dataset. */
const hasDataset = (storeId: string) =>
  getDatabaseClient().count("AuditLog", { storeId, action: "training.seed.initialized" }) > 0;

/**
 * Cuts the training shop off from the outside at each start. Initial values are written only once, so trainees can
 * change them.
 */
function isolateShop({ id: storeId }: Row<"Store">, isNew: boolean): void {
  const db = getDatabaseClient();
  const register = db.get("Register", { storeId, active: true, deletedAt: null }, oldestFirst);
  const furnished = isNew ? initialValues : { store: {}, register: {}, settings: {} };
  db.update("Store", { id: storeId }, { cloudExternalId: null, ...local, ...furnished.store });
  db.update("Register", { id: register.id }, { ...local, ...furnished.register });
  db.updateOne("CompanySettings", { storeId }, { backupEnabled: false, ...local, ...furnished.settings });
  db.upsert("CloudConnectionSettings", ["id"], { id: "local", ...cloudOff }, cloudOff);
}

const cloudOff = {
  enabled: false,
  autoSyncEnabled: false,
  apiUrl: null,
  organizationId: null,
  storeId: null,
  deviceId: null,
  encryptedDeviceToken: null,
  lastError: null,
};

const initialValues = {
  store: { name: "Boutique école Orvela POS", address: "Environnement isolé de formation", currency: "CAD" },
  register: { name: "Caisse école" },
  settings: {
    companyName: "Boutique école",
    address: "Aucune opération réelle",
    currency: "CAD",
    taxMode: "DISABLED",
    globalTaxRateBps: 0,
    defaultPrinter: null,
    peripheralConfig: defaultPeripheralConfigJson,
    posProductTilesEnabled: true,
    paymentQuickAmountsCents: JSON.stringify(defaultQuickAmountsCents),
    enabledPaymentMethods: JSON.stringify(paymentMethodCodes),
    touchKeyboardEnabled: true,
    autoHideSidebarRoutes: JSON.stringify(defaultAutoHideSidebarRoutes),
    displayLanguage: "fr",
  },
};
