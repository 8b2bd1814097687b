/*
 * Finds a supplier by text and makes it the one of the order. The text and the chosen supplier
 * come from the parent, and the picker itself remembers just whether the results are open. Each
 * edit sends the text and the matching id up together. Pressing a result, or Enter when one
 * supplier is clearly named, goes through choose, which closes the results, passes up the id with
 * the full name and then calls onChosen.
 */
import { Search, Truck } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { phoneSign, searchFor, withWholeName } from "../../../../shared/searchable.ts";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  ActiveBadge,
  classNames,
  EmptyState,
  Field,
  NotAllowed,
  RecordRow,
  Records,
  Section,
  Sign,
} from "../../../shell/kit/index.ts";
import type { SupplierDetail } from "../../catalog/records.ts";
import styles from "./order.module.css";
import type { OrderForm } from "./order-form.ts";

/**
 * The cut cannot make several matches look like one to takeKey, which merely asks whether there is
 * a second.
 */
const shownSuppliers = 8;

interface SupplierPickerProps {
  suppliers: readonly SupplierDetail[];
  chosen: SupplierDetail | undefined;
  text: string;
  /**
   * Both fields change together, so that an id does not outlive the name it was chosen by.
   */
  onChange: (changed: Pick<OrderForm, "supplierId" | "supplierSearch">) => void;
  /** Somebody was chosen from the results, which are gone. */
  onChosen: () => void;
}

export function SupplierPicker({ suppliers, chosen, text, onChange, onChosen }: SupplierPickerProps) {
  const { t } = useI18n();
  const readsSuppliers = useAuth().can("suppliers.read");
  const [isOpen, setOpen] = useState(false);

  // Any edit drops the choice unless the text equals a supplier's name exactly. Shortening "Ets
  // Mensah" to "Ets Mensa" sends an empty id, and typing the last letter again restores it.
  function type(supplierSearch: string) {
    setOpen(true);
    // The whole name comes back when an article was scanned into the field by mistake.
    onChange({ supplierSearch, supplierId: suppliers.find(({ name }) => name === supplierSearch)?.id ?? "" });
  }
  // Closes the results before onChosen runs, since the parent may rely on them being gone.
  function choose({ id, name }: SupplierDetail) {
    setOpen(false);
    onChange({ supplierId: id, supplierSearch: name });
    onChosen();
  }
  /** Enter chooses whoever's whole name was typed, or else the only one whom the text names. */
  function takeKey(event: KeyboardEvent) {
    // Whole names go first, so a supplier whose name is also part of a longer one can still be
    // chosen by Enter.
    const named = withWholeName(suppliers, text, ({ name }) => name);
    // A second entry means the text is ambiguous. That includes two suppliers with the same whole
    // name, where Enter chooses neither.
    const [only, another] = named.length > 0 ? named : matchingSuppliers(suppliers, text);
    // Leaves before preventDefault, so other keys and an undecided Enter keep their usual effect.
    if (event.key !== "Enter" || !only || another) return;
    event.preventDefault();
    choose(only);
  }

  return (
    <Section
      data-results-below
      heading={t("purchases.supplier.title")}
      description={t("purchases.supplier.required")}
      actions={chosen && <ActiveBadge isActive={chosen.isActive} />}
    >
      {!readsSuppliers && <NotAllowed title={t("purchases.supplier.notAllowed")} />}
      {readsSuppliers && suppliers.length === 0 && (
        <EmptyState icon={Truck} title={t("purchases.supplier.noneTitle")}>
          {t("purchases.supplier.noneDescription")}
        </EmptyState>
      )}
      {suppliers.length > 0 && (
        <Field
          label={t("purchases.supplier.search")}
          placeholder={t("purchases.supplier.searchPlaceholder")}
          icon={Search}
          required
          value={text}
          onValue={type}
          onFocus={() => setOpen(true)}
          onKeyDown={takeKey}
        />
      )}
      {isOpen && <SupplierResults suppliers={matchingSuppliers(suppliers, text)} chosen={chosen} onChoose={choose} />}
      {!isOpen && chosen && (
        <div className={classNames("row", styles.supplier)}>
          <Sign icon={Truck} />
          <p className="small">
            <SupplierLines supplier={chosen} />
          </p>
        </div>
      )}
    </Section>
  );
}

function matchingSuppliers(suppliers: readonly SupplierDetail[], text: string): SupplierDetail[] {
  // The matcher is prepared once for the text and then applied to each supplier.
  const isFound = searchFor(text);
  // Keeps the order of the given list, without ranking, and takes the first eight matches. The
  // phone is prefixed with phoneSign for the matcher, and a missing phone stays missing instead of
  // becoming the bare sign.
  return suppliers
    .filter(({ name, phone, email, contactName, supplierCode }) =>
      isFound(name, phone && phoneSign + phone, email, contactName, supplierCode),
    )
    .slice(0, shownSuppliers);
}

interface SupplierResultsProps {
  suppliers: readonly SupplierDetail[];
  /**
   * Has to be the same object as in suppliers, because the current row is marked by identity and
   * not by id.
   */
  chosen: SupplierDetail | undefined;
  onChoose: (supplier: SupplierDetail) => void;
}

/** The results stay open until one is chosen, so they are laid out under the field and cover nothing. */
function SupplierResults({ suppliers, chosen, onChoose }: SupplierResultsProps) {
  const { t } = useI18n();
  if (suppliers.length === 0) {
    return (
      <EmptyState title={t("purchases.supplier.notFoundTitle")}>
        {t("purchases.supplier.notFoundDescription")}
      </EmptyState>
    );
  }
  return (
    <Records look="boxed" className={styles.supplierResults}>
      {suppliers.map((supplier) => (
        <RecordRow key={supplier.id} current={supplier === chosen} onPress={() => onChoose(supplier)}>
          <SupplierLines supplier={supplier} />
        </RecordRow>
      ))}
    </Records>
  );
}

/**
 * Shared by the result rows and the summary of the chosen supplier, so both look alike. A missing
 * phone or email is replaced by a text that says so.
 */
function SupplierLines({ supplier: { name, supplierCode, phone, email } }: { supplier: SupplierDetail }) {
  const { t } = useI18n();
  return (
    <>
      <b>{name}</b>
      <small className="wrap soft">
        <span>{supplierCode}</span>
        <span>{phone ?? t("purchases.supplier.noPhone")}</span>
        <span>{email ?? t("purchases.supplier.noEmail")}</span>
      </small>
    </>
  );
}
