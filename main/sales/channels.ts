import type { Operations } from "../../bridge/types.ts";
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

export const channels = {
  "sales:list": listSales,
  "sales:get": getSale,
  "sales:cancel": cancelSale,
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
