/*
 * Shows one supplier's details beside the list, with buttons to edit it or switch it between
 * active and inactive. SupplierPanel draws the details, or an empty state without a supplier, and
 * passes its other props on to SupplierActions, which picks the buttons by permission. Neither
 * keeps state or calls the service: clicks go to onEdit and onToggle, and changes come back as a
 * new supplier prop.
 */
import { Pencil, Truck } from "lucide-react";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { dateTime } from "../../shell/format.ts";
import {
  ActiveBadge,
  Button,
  Card,
  EmptyState,
  Fact,
  Facts,
  Notice,
  ScrollArea,
  Section,
  Sign,
} from "../../shell/kit/index.ts";
import type { SupplierDetail } from "../catalog/records.ts";

interface SupplierActionsProps {
  /**
   * Never null here, because SupplierPanel returns early without a supplier; its own props widen
   * this field.
   */
  supplier: SupplierDetail;
  /** While the supplier is read again for its form. */
  isToggling: boolean;
  onEdit: (supplier: SupplierDetail) => void;
  /**
   * Serves both directions: the receiver reads isActive to tell a deactivation from a
   * reactivation.
   */
  onToggle: (supplier: SupplierDetail) => void;
}

/**
 * The rest pattern carries a prop added to SupplierActionsProps through to the buttons without a
 * change here.
 */
export function SupplierPanel({
  supplier,
  ...actions
}: Omit<SupplierActionsProps, "supplier"> & { supplier: SupplierDetail | null }) {
  const { t } = useI18n();
  // Has to come before the first read of a supplier field; below it the type is no longer null.
  if (!supplier) {
    return (
      <Card>
        <EmptyState icon={Truck} title={t("suppliers.detail.emptyTitle")}>
          {t("suppliers.detail.emptyDescription")}
        </EmptyState>
      </Card>
    );
  }
  const { isActive } = supplier;
  // Missing values are tested with ??, so an empty string would be shown as it is. Notes are
  // trimmed and tested with || instead, so notes of nothing but spaces read as no notes.
  return (
    <Card as="aside" aria-label={supplier.name}>
      <ScrollArea shown={supplier.id}>
        <Section>
          <div className="banner">
            <Sign size="lg" icon={Truck} tone={isActive ? "success" : "danger"} />
            <div>
              <h2>{supplier.name}</h2>
              <p className="row small soft">
                {supplier.supplierCode} <ActiveBadge isActive={isActive} />
              </p>
            </div>
          </div>
          <Facts look="quiet" across={2}>
            <Fact double label={t("suppliers.detail.address")}>
              {supplier.address ?? t("suppliers.list.noAddress")}
            </Fact>
            <Fact label={t("suppliers.detail.createdAt")}>{dateTime(supplier.createdAt)}</Fact>
            <Fact label={t("suppliers.detail.updatedAt")}>{dateTime(supplier.updatedAt)}</Fact>
          </Facts>
          {!isActive && (
            <Notice tone="warning" slim>
              {t("suppliers.detail.inactiveNotice")}
            </Notice>
          )}
        </Section>
        <Section heading={t("suppliers.detail.contactDetails")}>
          <Facts look="quiet" across={2}>
            <Fact label={t("suppliers.detail.primaryContact")}>{supplier.contactName ?? "-"}</Fact>
            <Fact label={t("suppliers.columns.phone")}>{supplier.phone ?? "-"}</Fact>
            <Fact double label={t("suppliers.columns.email")}>
              {supplier.email ?? "-"}
            </Fact>
          </Facts>
        </Section>
        <Section heading={t("suppliers.detail.notes")}>
          <p className="small lines-kept">{supplier.notes?.trim() || t("suppliers.detail.noNotes")}</p>
        </Section>
      </ScrollArea>
      <SupplierActions supplier={supplier} {...actions} />
    </Card>
  );
}

function SupplierActions({ supplier, isToggling, onEdit, onToggle }: SupplierActionsProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // Someone who may neither edit nor switch sees the read-only notice, unless they may create
  // suppliers: then the footer is left out, as read-only would not be true of them.
  if (!can("suppliers.update") && !can("suppliers.disable")) {
    return can("suppliers.create") ? null : (
      <Section as="footer">
        <Notice slim title={t("suppliers.detail.readOnlyTitle")}>
          {t("suppliers.detail.readOnlyDescription")}
        </Notice>
      </Section>
    );
  }
  // Getting here takes just one of the two permissions, so each button checks its own. With
  // suppliers.update alone, only the edit button appears.
  return (
    <Section as="footer">
      <div className="row">
        {can("suppliers.update") && (
          <Button variant="secondary" className="grow" icon={Pencil} onClick={() => onEdit(supplier)}>
            {t("common.actions.edit")}
          </Button>
        )}
        {can("suppliers.disable") && (
          <Button
            variant={supplier.isActive ? "danger" : "success"}
            size="sm"
            loading={isToggling}
            onClick={() => onToggle(supplier)}
          >
            {t(supplier.isActive ? "common.actions.deactivate" : "suppliers.actions.reactivate")}
          </Button>
        )}
      </div>
    </Section>
  );
}
