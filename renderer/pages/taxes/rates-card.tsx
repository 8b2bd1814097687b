/*
 * Lists the tax rates and holds the form that creates or changes one of them. The edited rate
 * decides which it is: null means a new rate, anything else an update of that record. Opening a
 * rate goes through the leave guard first, then resets the form and raises a counter that brings
 * the editor into view. Saving and deactivating both end with a reload, since the list itself
 * belongs to the page.
 */
import { Percent, Plus } from "lucide-react";
import { useState } from "react";
import { decimalFromCents } from "../../../shared/pricing/amounts.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { refusalsAt } from "../../shell/errors.ts";
import { textFields } from "../../shell/form-fields.ts";
import { percentFromBps } from "../../shell/format.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { useRecordForm } from "../../shell/hooks/use-record-form.ts";
import {
  ActiveBadge,
  ask,
  Button,
  Card,
  type Column,
  DataTable,
  EmptyState,
  Field,
  NameCell,
  RowActions,
} from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { readPercent, requireNumber } from "../../shell/typed-numbers.ts";
import { checkCode, type EditingProps, Editor } from "./editor.tsx";
import type { TaxRate } from "./records.ts";

/** Without a rate, returns the empty form. */
const rateToForm = (rate: TaxRate | null) => ({
  name: rate?.name ?? "",
  code: rate?.code ?? "",
  ratePercent: decimalFromCents(rate?.rateBps ?? 0),
});

export function RatesCard({ rates, failure, reload }: EditingProps & { rates: readonly TaxRate[] }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const saving = useAction(failure);
  // Only its changes matter to the editor, which scrolls and handles focus when the number rises.
  // At 0 nothing has been asked for yet, so the page doesn't scroll on arrival.
  const [openings, setOpenings] = useState(0);
  // Null stands for the form of a new rate. The table also marks the row of this rate as selected.
  const [edited, setEdited] = useState<TaxRate | null>(null);
  const record = useRecordForm({
    stored: edited,
    toForm: rateToForm,
    // Looks the rate up in a new list by its id. If it is no longer there, the copy already held
    // is used.
    read: async (id) => (await service.taxes.listRates({ token })).find((rate) => rate.id === id) ?? edited,
    failure,
    amounts: ["ratePercent"],
    // These names tie the inputs to their errors: code becomes rate-code, the same name that the
    // checks and the conflict refusal below use.
    fieldOf: ([name]) => `rate-${name}`,
  });
  const field = textFields(record, "rate-");
  const leave = useLeaveGuard(record.isEdited, unsavedChangesQuestion(t));

  // The way in for the buttons. It asks about unsaved changes first, and open runs only if the
  // user may leave the form.
  const edit = (rate: TaxRate | null) => leave(() => open(rate));
  function open(rate: TaxRate | null) {
    // These are the two fields that the checks in save can mark, so an old mark doesn't stay on
    // the record opened next.
    for (const name of ["rate-code", "rate-ratePercent"]) failure.unmark(name);
    setEdited(rate);
    // Needed besides setEdited: going from a half typed new rate to another new one leaves edited
    // at null, so that call alone would change nothing.
    record.reset();
    // Raised even when the same rate is opened again, so the editor comes into view each time.
    setOpenings(openings + 1);
  }

  async function save() {
    // Throws before anything is sent, so a malformed code costs no request and marks its own
    // field.
    checkCode(field("code"), t);
    const saved = await record.save(({ ratePercent, ...form }) => {
      const typed = readPercent(ratePercent, { invalid: t("taxes.rates.invalidRate") });
      // The form holds a percentage with two decimals and the service takes hundredths of a
      // percent: 7.50 in the form is a rateBps of 750. A value that can't be read stops the save
      // here.
      const rate = { ...form, rateBps: requireNumber("rate-ratePercent", typed) };
      const sent = edited
        ? service.taxes.updateRate({ token, rateId: edited.id, rate })
        : service.taxes.createRate({ token, rate });
      // A code that another rate already uses is known only to the service, so its refusal is led
      // back to the code field.
      return sent.catch(refusalsAt({ TAX_RATE_CODE_CONFLICT: "rate-code" }));
    });
    // After an update the form continues from the record that the service returned. After a
    // creation edited stays null, ready for the next rate, and the raised counter brings the form
    // back into view.
    if (edited) setEdited(saved);
    else setOpenings(openings + 1);
    await reload();
  }

  // Runs outside the saving action, so the save button shows no progress, and the caller has to
  // catch and report a failure.
  async function deactivate({ id, name }: TaxRate) {
    const act = t("common.actions.deactivate");
    if (!(await ask({ title: name, text: t("taxes.confirm.deactivateRate"), confirmLabel: act, tone: "danger" })))
      return;
    // Clears the message of an earlier attempt, but only once the user has confirmed.
    failure.report(null);
    await service.taxes.deactivateRate({ token, rateId: id });
    // The editor must not go on holding a rate that has just been deactivated, so it turns to the
    // form for a new one.
    if (edited?.id === id) setEdited(null);
    await reload();
    notify(t("taxes.toasts.rateDeactivated"), "good");
  }

  const columns: Column<TaxRate>[] = [
    { key: "name", header: t("tables.columns.name"), kind: "name", render: ({ name }) => <NameCell name={name} /> },
    { key: "code", header: t("tables.columns.code"), dispensable: true, maxWidthPx: 160, render: ({ code }) => code },
    { key: "rate", header: t("tables.columns.rate"), kind: "number", render: ({ rateBps }) => percentFromBps(rateBps) },
    {
      key: "status",
      header: t("tables.columns.status"),
      render: ({ active }) => <ActiveBadge isActive={active} inactiveTone="warning" />,
    },
    {
      key: "actions",
      header: t("tables.columns.actions"),
      // The two buttons need different permissions. An inactive rate can still be edited, but not
      // deactivated a second time.
      render: (rate) => (
        <RowActions>
          <Button variant="ghost" size="sm" disabled={!can("taxes.update")} onClick={() => edit(rate)}>
            {t("common.actions.edit")}
          </Button>
          <Button
            variant="danger"
            size="sm"
            disabled={!rate.active || !can("taxes.disable")}
            onClick={() => deactivate(rate).catch(failure.report)}
          >
            {t("common.actions.deactivate")}
          </Button>
        </RowActions>
      ),
    },
  ];

  return (
    <Card
      flush
      aria-label={t("taxes.rates.title")}
      heading={t("taxes.rates.title")}
      description={t("taxes.rates.description")}
      actions={
        <Button variant="secondary" size="sm" icon={Plus} disabled={!can("taxes.create")} onClick={() => edit(null)}>
          {t("taxes.rates.add")}
        </Button>
      }
    >
      {rates.length === 0 ? (
        <EmptyState icon={Percent} title={t("taxes.rates.emptyTitle")}>
          {t("taxes.rates.emptyDescription")}
        </EmptyState>
      ) : (
        <DataTable columns={columns} rows={rates} getRowKey={({ id }) => id} selectedRowKey={edited?.id ?? null} />
      )}
      <Editor
        openings={openings}
        of="rates"
        isStored={edited !== null}
        isSaving={saving.isBusy}
        name={field("name")}
        code={field("code")}
        onSave={() => saving.run(save, { done: t(edited ? "taxes.toasts.rateUpdated" : "taxes.toasts.rateCreated") })}
        onClear={() => edit(null)}
      >
        <Field label={t("taxes.rates.rate")} keyboard="numeric" zero="0.00" required {...field("ratePercent")} />
      </Editor>
    </Card>
  );
}
