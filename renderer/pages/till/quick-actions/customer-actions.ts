import { errorMessage } from "../../../shell/errors.ts";
import type { CustomerRecord } from "../../customers/records.ts";
import { showDialogFailure, type Till, watch } from "../store/till.ts";
import { changeTicket } from "../ticket/ticket-actions.ts";
import { type QuickCustomerForm, quickCustomerInput } from "./customer.ts";

export function selectCustomer(till: Till, record: CustomerRecord | null): void {
  changeTicket(till, { customerId: record?.id ?? null }, { customer: record && { record } });
}

/**
 * Loads the record and the accounts of the ticket's customer, who may have come with a recovered ticket. A ticket that
 * was refused comes back under a new key, and the accounts may be the reason. Another till may have changed them too.
 */
export const watchCustomer = (till: Till) =>
  watch(
    till,
    ({ ticket, pricingRevision }) => [ticket.customerId, ticket.clientRequestId, pricingRevision],
    ({ ticket: { customerId }, customer }, signal) => {
      if (customer && customer.record.id !== customerId) till.set({ customer: null });
      if (customerId) void loadCustomer(till, customerId, signal);
    },
  );

async function loadCustomer(till: Till, customerId: string, signal: AbortSignal): Promise<void> {
  const { customers } = till.service;
  const payload = { token: till.token, customerId };
  try {
    const [record, summary] = await Promise.all([customers.getById(payload), customers.summary(payload)]);
    if (!signal.aborted) till.set({ customer: { record, summary } });
  } catch (failure) {
    if (!signal.aborted) till.set({ customer: null, error: errorMessage(failure) });
  }
}

/** The new customer is then on the ticket. */
export async function createQuickCustomer(till: Till, form: QuickCustomerForm): Promise<void> {
  till.set({ error: null, dialogError: null });
  try {
    const created = await till.service.customers.create({ token: till.token, customer: quickCustomerInput(form) });
    selectCustomer(till, created);
    till.set({ dialog: null });
    till.notify(till.t("sales.posUi.quickCustomer.created", { code: created.customerCode }), "good");
  } catch (failure) {
    showDialogFailure(till, failure);
  }
}
