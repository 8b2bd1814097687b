import { errorMessage } from "../../../shell/errors.ts";
import type { CustomerRecord } from "../../customers/records.ts";
import type { TillState } from "../store/state.ts";
import { showDialogFailure, type Till, watch } from "../store/till.ts";
import { changeTicket } from "../ticket/ticket-actions.ts";
import { type QuickCustomerForm, quickCustomerInput } from "./customer.ts";

export function selectCustomer(till: Till, record: CustomerRecord | null): void {
  changeTicket(till, { customerId: record?.id ?? null }, { customer: record && { record } });
}

/**
 * Loads the record and the accounts of the ticket's customer, who may have come with a recovered ticket. A ticket that
 * was refused comes back under a new key, and the accounts may be the reason.
 */
export const watchCustomer = (till: Till) =>
  watch(
    till,
    ({ ticket }) => [ticket.customerId, ticket.clientRequestId],
    ({ ticket: { customerId }, customer }, signal) => {
      if (customer && customer.record.id !== customerId) till.set({ customer: null });
      if (customerId) void loadCustomer(till, customerId, signal);
    },
  );

export async function readCustomer({ service, token }: Till, customerId: string): Promise<TillState["customer"]> {
  const payload = { token, customerId };
  const [record, summary] = await Promise.all([service.customers.getById(payload), service.customers.summary(payload)]);
  return { record, summary };
}

async function loadCustomer(till: Till, customerId: string, signal: AbortSignal): Promise<void> {
  try {
    const customer = await readCustomer(till, customerId);
    if (!signal.aborted) till.set({ customer });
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
