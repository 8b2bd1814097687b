// Stores, registers, settings, and the records of their operation.
import { boolean, id, insertedAt, int, name, origin, table, text, time, writtenAt } from "../columns.ts";

/**
 * The default of CompanySettings.receiptConfig, turned into text once, when the module loads.
 * Changing it does not alter documents that rows already hold. Unset texts are null rather than
 * undefined because JSON.stringify would drop an undefined key from the document.
 */
const defaultReceipt = JSON.stringify({
  identity: {
    email: null,
    website: null,
    taxIdentifier: null,
    headerMessage: null,
    thankYouMessage: "Merci de votre achat.",
  },
  appearance: {
    width: "80MM",
    fontSize: "NORMAL",
    density: "COMFORTABLE",
    storeNameAlignment: "CENTER",
    showPoweredBy: true,
    showSeparators: true,
  },
  content: {
    showSku: true,
    showCashier: true,
    showRegister: true,
    showCashSession: true,
    showCustomer: true,
    showCustomerContact: true,
    showTaxDetails: true,
    showPaymentDetails: true,
    showThankYou: true,
  },
  scannableCode: { type: "BARCODE", position: "BOTTOM", size: "NORMAL", showText: true },
});
/**
 * The default of CompanySettings.peripheralConfig. It asks for no special hardware: receipts go
 * through the system's print dialog, nothing prints by itself and the cash drawer is disabled. The
 * drawer's port and pulse times are filled in already, but networkHost is null and must be set
 * before a network driver can reach anything.
 */
const defaultPeripherals = JSON.stringify({
  printer: { mode: "SYSTEM_DIALOG", autoPrintReceipt: false },
  scanner: {
    enabled: true,
    submitKey: "ENTER_OR_TAB",
    globalCaptureEnabled: false,
    minCodeLength: 3,
    maxInterKeyDelayMs: 80,
  },
  keyboard: { shortcutsEnabled: true },
  cashDrawer: {
    driver: "DISABLED",
    autoOpenAfterCashSale: false,
    networkHost: null,
    networkPort: 9100,
    pin: 2,
    pulseOnMs: 120,
    pulseOffMs: 240,
  },
});

/**
 * The root that most business tables refer to by storeId. Its code is unique over all stores,
 * while codes of registers and devices are unique only within their store. cloudExternalId is null
 * until the store is mapped; it is indexed to find the store from the cloud's id. Removal can be
 * marked with deletedAt, which leaves the rows that refer to the store valid.
 */
export const Store = table(
  {
    id: id(),
    code: text(),
    name: name(),
    address: text().optional(),
    city: text().optional(),
    country: text().optional(),
    phone: text().optional(),
    email: text().optional(),
    currency: text().default("USD"),
    isPrimary: boolean().default(false),
    active: boolean().default(true),
    notes: text().optional(),
    /** The cloud's store that this one is mapped to. */
    cloudExternalId: text().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  { unique: [["code"]], indexes: [["active"], ["cloudExternalId"]] },
);

/**
 * Two stores may each have a register "01", so a code identifies a register only together with its
 * store. Sale.registerId is required, so a register must exist before the first sale can be
 * recorded.
 */
export const Register = table(
  {
    id: id(),
    storeId: text().references("Store"),
    code: text(),
    name: name(),
    active: boolean().default(true),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  { unique: [["storeId", "code"]], indexes: [["storeId"]] },
);

/**
 * The unique storeId allows one row a store, so saving settings means updating that row. Several
 * columns hold JSON as text and must be parsed and written back whole: "[500,1000,2000,5000]" is a
 * list of amounts in cents, not numbers the database can compare. By default a session may idle
 * for 15 minutes and last 720 minutes, or 12 hours, however active it is. Changing a default here
 * leaves existing rows as they are.
 */
export const CompanySettings = table(
  {
    id: id(),
    storeId: text().references("Store"),
    companyName: text(),
    logoPath: text().optional(),
    address: text().optional(),
    phone: text().optional(),
    currency: text().default("USD"),
    /** "DISABLED", "ADDED" or "INCLUDED"; "ADVANCED" is read as "INCLUDED". */
    taxMode: text().default("DISABLED"),
    globalTaxRateBps: int().default(0),
    receiptFooterMessage: text().optional(),
    /** These documents are read through their normalizers only. */
    receiptConfig: text().default(defaultReceipt),
    showCashierOnReceipt: boolean().default(true),
    showTaxOnReceipt: boolean().default(true),
    defaultPrinter: text().optional(),
    peripheralConfig: text().default(defaultPeripherals),
    backupEnabled: boolean().default(true),
    posProductTilesEnabled: boolean().default(false),
    paymentQuickAmountsCents: text().default("[500,1000,2000,5000]"),
    enabledPaymentMethods: text().default(
      '["CASH","CARD","MOBILE_MONEY","BANK_TRANSFER","LOYALTY_POINTS","CUSTOMER_CREDIT"]',
    ),
    mobileMoneyConfig: text().default("{}"),
    touchKeyboardEnabled: boolean().default(true),
    touchKeyboardLayout: text().default("QWERTY"),
    autoHideSidebarRoutes: text().default('["/sales"]'),
    displayLanguage: text().default("fr"),
    sessionIdleTimeoutMinutes: int().default(15),
    sessionAbsoluteTimeoutMinutes: int().default(720),
    defaultTaxCategoryId: text().optional().references("TaxCategory"),
    lastAutomaticBackupAt: time().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  { unique: [["storeId"]], indexes: [["defaultTaxCategoryId"]] },
);

/**
 * A device begins as "PENDING", and ActivationCode requires a deviceId, so the device's row has to
 * exist before a code can be issued for it. Role and user are both optional. lastSeenAt and
 * lastSyncAt are null until first recorded, so treat null as "not yet" and not as an old time.
 */
export const StoreDevice = table(
  {
    id: id(),
    storeId: text().references("Store"),
    roleId: text().optional().references("Role"),
    userId: text().optional().references("User"),
    name: name(),
    code: text(),
    type: text<"POS" | "ADMIN" | "BACKOFFICE" | "STOCK" | "TECH">().default("POS"),
    status: text<"PENDING" | "ACTIVE" | "SUSPENDED" | "REVOKED">().default("PENDING"),
    cloudExternalId: text().optional(),
    lastSeenAt: time().optional(),
    lastSyncAt: time().optional(),
    notes: text().optional(),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
    deletedAt: time().optional(),
  },
  { unique: [["storeId", "code"]], indexes: [["storeId", "status"], ["roleId"], ["userId"], ["cloudExternalId"]] },
);

/**
 * Passing expiresAt does not change the status by itself, so a row can still say "ACTIVE" after
 * its time: check both, and allow for a null expiresAt. Mark a code as used in the same
 * transaction as its effect, with the status tested in the update, or two requests at once could
 * both use it. As codeHash is unique, a hash matches at most one row.
 */
export const ActivationCode = table(
  {
    id: id(),
    storeId: text().references("Store"),
    deviceId: text().references("StoreDevice"),
    roleId: text().optional().references("Role"),
    userId: text().optional().references("User"),
    /** The code itself is stored nowhere. */
    codeHash: text(),
    codePreview: text(),
    status: text<"ACTIVE" | "USED" | "EXPIRED" | "REVOKED">().default("ACTIVE"),
    expiresAt: time().optional(),
    usedAt: time().optional(),
    revokedAt: time().optional(),
    createdByUserId: text().optional().references("User"),
    syncStatus: origin(),
    createdAt: insertedAt(),
    updatedAt: writtenAt(),
  },
  {
    unique: [["codeHash"]],
    indexes: [["storeId", "status"], ["deviceId"], ["roleId"], ["userId"], ["createdByUserId"], ["expiresAt"]],
  },
);

/**
 * entityType and entityId can point to a row of any table, so they cannot be a foreign key, and
 * the entry stays when that row is gone. before and after are optional, as a creation has no
 * earlier state and a deletion no later one. The indexes that end in createdAt give a filtered
 * history in order of time; the one with id after it settles the order of entries with equal
 * times, which paging needs.
 */
export const AuditLog = table(
  {
    id: id(),
    storeId: text().references("Store"),
    action: text(),
    entityType: text(),
    entityId: text().optional(),
    userId: text().optional().references("User"),
    before: text().optional(),
    after: text().optional(),
    metadata: text().optional(),
    createdAt: insertedAt(),
  },
  {
    indexes: [
      ["storeId", "createdAt"],
      ["storeId", "userId", "createdAt"],
      ["storeId", "action", "createdAt"],
      ["storeId", "entityType", "createdAt"],
      ["storeId", "entityType", "entityId"],
      ["storeId", "createdAt", "id"],
      ["entityType", "entityId"],
    ],
  },
);

/**
 * Has no storeId, so a backup is not assigned to any one store. The row only describes the file:
 * deleting one does not delete the other, so check that the path exists before using it. The size
 * defaults to 0, which lets a failed backup be recorded with just a message.
 */
export const BackupRecord = table(
  {
    id: id(),
    fileName: text(),
    path: text(),
    sizeBytes: int().default(0),
    status: text<"CREATED" | "FAILED" | "RESTORED">(),
    createdById: text().optional().references("User"),
    message: text().optional(),
    createdAt: insertedAt(),
  },
  { indexes: [["createdAt"]] },
);
