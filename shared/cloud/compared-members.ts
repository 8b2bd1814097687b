// The members of a record that the console compares for whoever has to choose between two versions. The others are
// secrets, or serve the machinery.

export const comparedMembers = {
  deletedAt: "flag",
  name: "text",
  companyName: "text",
  customerType: "document",
  salutation: "document",
  contactName: "text",
  phone: "text",
  email: "text",
  address: "text",
  district: "text",
  city: "text",
  country: "text",
  landmark: "text",
  notes: "text",
  description: "text",
  code: "text",
  sku: "text",
  barcode: "text",
  salePriceCents: "money",
  purchasePriceCents: "money",
  priceCents: "money",
  creditLimitCents: "money",
  amountCents: "money",
  specialPriceCents: "money",
  minCartSubtotalCents: "money",
  percentageBps: "percent",
  rateBps: "percent",
  rates: "text",
  lowStockThreshold: "text",
  minQuantity: "text",
  priority: "text",
  quantityReceived: "text",
  closingCountedCashCents: "money",
  closingDifferenceCents: "money",
  closingNote: "text",
  startsAt: "date",
  endsAt: "date",
  categoryId: "record",
  parentId: "record",
  taxCategoryId: "record",
  supplierId: "record",
  status: "status",
  taxable: "flag",
  active: "flag",
  isActive: "flag",
  requiresManager: "flag",
  currency: "text",
  receiptFooterMessage: "text",
  taxMode: "document",
  showCashierOnReceipt: "flag",
  showTaxOnReceipt: "flag",
  posProductTilesEnabled: "flag",
  receiptConfig: "document",
  paymentQuickAmountsCents: "document",
  enabledPaymentMethods: "document",
  triggerType: "document",
  discountType: "document",
  scope: "document",
  targets: "document",
} as const;

export type ComparedMember = keyof typeof comparedMembers;

/** A record that is referred to is given by its name; null stands for none, and for a document. */
export type ComparedValue = string | number | boolean | null;

export interface ComparedPair {
  member: ComparedMember;
  here: ComparedValue;
  cloud: ComparedValue;
}
