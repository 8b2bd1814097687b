/*
 * Maps the channel names for sales, cart recovery and customers to the functions that carry them
 * out. The table holds the functions themselves, so loading it calls none of them, and whatever
 * dispatches a request finds its handler by name. The prefix before the colon groups the channels
 * by subject.
 */
import type { Operations } from "../../bridge/types.ts";
import { createSale } from "./checkout/create-sale.ts";
import { recordCustomerCreditPayment } from "./customers/credit-settlement.ts";
import { createCustomer, deactivateCustomer, updateCustomer } from "./customers/customer-changes.ts";
import { getCustomerHistory } from "./customers/customer-history.ts";
import {
  getCustomerByCode,
  getCustomerById,
  getCustomerSummary,
  listCustomers,
  searchCustomers,
} from "./customers/customers.ts";
import { cancelSale } from "./history/sale-cancellation.ts";
import { listSales } from "./history/sale-list.ts";
import { getSale } from "./history/sale-records.ts";
import { getAvailableCartRecoveries } from "./recovery/available.ts";
import { restoreSuspendedCartRecovery, saveCartRecoveryDraft, suspendCartRecovery } from "./recovery/drafts.ts";
import { resumeRecoveredSaleForEdit, retryRecoveredSale, submitRecoveredSale } from "./recovery/submission.ts";
import { acknowledgeCompletedCartRecovery, discardCartRecovery } from "./recovery/ticket-end.ts";

/**
 * A channel's name is what callers send, so renaming a key here breaks them even if the function
 * stays the same. `satisfies` checks the table against Operations but keeps the exact keys and
 * each handler's own signature; a plain type annotation would widen them to the general type.
 */
export const channels = {
  "sales:create": createSale,
  "sales:list": listSales,
  "sales:get": getSale,
  "sales:cancel": cancelSale,
  "recovery:getAvailable": getAvailableCartRecoveries,
  "recovery:saveDraft": saveCartRecoveryDraft,
  "recovery:suspend": suspendCartRecovery,
  "recovery:restore": restoreSuspendedCartRecovery,
  "recovery:submit": submitRecoveredSale,
  "recovery:retry": retryRecoveredSale,
  "recovery:resumeForEdit": resumeRecoveredSaleForEdit,
  "recovery:acknowledgeCompleted": acknowledgeCompletedCartRecovery,
  "recovery:discard": discardCartRecovery,
  "customers:list": listCustomers,
  "customers:search": searchCustomers,
  "customers:getById": getCustomerById,
  "customers:getByCode": getCustomerByCode,
  "customers:summary": getCustomerSummary,
  "customers:create": createCustomer,
  "customers:update": updateCustomer,
  "customers:deactivate": deactivateCustomer,
  "customers:history": getCustomerHistory,
  "customers:recordCreditPayment": recordCustomerCreditPayment,
} satisfies Operations;
