/*
 * Prepares the training database each time it is called in the training profile. It first cuts the
 * shop's links to the outside, then restores the accounts, and creates the dataset only if the
 * audit log has no marker for it. The marker is written last, after the dataset, and later calls
 * find it and stop before that step. All database work happens in one transaction.
 */
import { paymentMethodCodes } from "../../shared/settings/payment-methods.ts";
import { defaultPeripheralConfigJson } from "../../shared/settings/peripheral-config.ts";
import { defaultQuickAmountsCents } from "../../shared/settings/settings.ts";
import { defaultAutoHideSidebarRoutes } from "../../shared/settings/sidebar-routes.ts";
import { writeAuditLog } from "../access/audit/audit.ts";
import { getDatabaseClient, transaction } from "../database/client.ts";
import { oldestFirst } from "../database/layer/index.ts";
import { getDesktop } from "../desktop/desktop.ts";
import { isTrainingMode } from "../runtime/profile.ts";
import { ensureTrainingAccounts, hashTrainingSecrets } from "./accounts.ts";
import { createTrainingDataset, trainingLocal } from "./dataset.ts";

/** Seeds the training profile's database with a fictitious shop. Does nothing in production. */
export async function ensureTrainingSeedData(): Promise<void> {
  if (!isTrainingMode()) return;
  // Hashing has to be awaited, and the transaction below runs a synchronous callback, so the
  // hashes must be ready before it begins.
  const secrets = await hashTrainingSecrets();
  transaction(() => {
    const db = getDatabaseClient();
    // Prefers the store with the code MAIN and falls back to the oldest one.
    const storeId = (db.one("Store", { code: "MAIN" }) ?? db.get("Store", {}, { orderBy: oldestFirst })).id;
    const registerId = db.get("Register", { storeId, active: true, deletedAt: null }, { orderBy: oldestFirst }).id;
    // This audit entry says that the dataset was created, whatever trainees have done to it since.
    const marker = { storeId, action: "training.seed.initialized" };
    // Must be read before the marker is written at the end, since it also decides whether the
    // initial values are set.
    const isNew = db.count("AuditLog", marker) === 0;
    isolateShop(storeId, registerId, isNew);
    const { cashierId, trainerId } = ensureTrainingAccounts(storeId, secrets);
    // Accounts are restored at each start, but the dataset isn't, so a product that a trainee
    // deleted stays deleted.
    if (!isNew) return;
    createTrainingDataset({ storeId, registerId, cashierId, trainerId });
    const metadata = { profile: "training", datasetVersion: 1 };
    // Uses the same store and action that the count above looks for. With either of them changed,
    // the next start would take the shop for a new one.
    writeAuditLog({ ...marker, entityType: "System", entityId: storeId, userId: trainerId, metadata });
  });
}

/**
 * At each start, cuts the training shop off from the outside and gives it the language of the real shop. Initial values
 * are written only once, so trainees can change them.
 */
function isolateShop(storeId: string, registerId: string, isNew: boolean): void {
  const db = getDatabaseClient();
  // On a later start these are empty objects, so the spreads below add nothing and the trainees'
  // names, tax mode and other values stay.
  const furnished = isNew ? initialValues : { store: {}, register: {}, settings: {} };
  db.update("Store", { id: storeId }, { cloudExternalId: null, ...trainingLocal, ...furnished.store });
  db.update("Register", { id: registerId }, { ...trainingLocal, ...furnished.register });
  const settings = { backupEnabled: false, displayLanguage: getDesktop().shopLanguage(), ...trainingLocal };
  db.updateOne("CompanySettings", { storeId }, { ...settings, ...furnished.settings });
  // Creates the row if it is missing and otherwise overwrites it with the same values, so a
  // connection set up by a trainee lasts until the next start at most.
  db.upsert("CloudConnectionSettings", ["id"], { id: "local", ...cloudOff }, cloudOff);
}

/**
 * Clears the identifiers and the device token as well as the switches, so that turning a switch on
 * again finds no old connection to resume.
 */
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

/**
 * Lists go into the settings as JSON text. A value placed here is written once; one that must be
 * restored at each start belongs in isolateShop instead.
 */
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
  },
};
