/*
 * Lets the cashier find an active service by text, section and page, and hands the chosen one to
 * its owner. One search state feeds the catalog hook, whose result fills the tiles and the pager;
 * the sections load through a hook of their own. Both hooks take the same revision, so a retry
 * from either error line reaches both.
 */
import { ConciergeBell, Plus } from "lucide-react";
import { useState } from "react";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { classNames, EmptyState, ErrorLine, Modal, Money, Pager, SearchField } from "../../../shell/kit/index.ts";
import type { ProductDetail } from "../../catalog/records.ts";
import { ServiceImage } from "../../catalog/services/service-image.tsx";
import { ServiceSectionBar } from "../../catalog/services/service-section-bar.tsx";
import { type SectionFilter, useServiceCatalog, useServiceSections } from "../../catalog/services/use-services.ts";
import styles from "./tiles.module.css";

interface ServicePickerProps {
  /**
   * Receives the whole service record. The picker does not close itself afterwards; that is left
   * to the owner.
   */
  onSelect: (service: ProductDetail) => void;
  onClose: () => void;
}

export function ServicePicker({ onSelect, onClose }: ServicePickerProps) {
  const { t } = useI18n();
  // Query, page and section change together in one object. A new query or section sets the page
  // back to 1 in the same update; otherwise page 4 of the old search would be asked of a new one
  // that may have a single page.
  const [search, setSearch] = useState({ query: "", page: 1, sectionId: undefined as SectionFilter });
  const [revision, setRevision] = useState(0);
  const { result, loading, error } = useServiceCatalog(search.query, "ACTIVE", search.page, revision, search.sectionId);
  const sections = useServiceSections(true, revision);
  const retry = () => setRevision(revision + 1);

  // The loading notice appears only while there is no result at all; with one present, its tiles
  // stay and are marked busy. The pager depends on the total: 30 services with 24 on the page show
  // it, and so does the last page with 6, while 24 of 24 do not.
  return (
    <Modal open size="lg" title={t("services.add")} className={styles.picker} onClose={onClose}>
      <p className="small soft">{t("services.pickerHelp")}</p>
      <ServiceSectionBar
        sections={sections.sections}
        selectedId={search.sectionId}
        disabled={sections.loading || sections.error !== null}
        onSelect={(sectionId) => setSearch({ ...search, sectionId, page: 1 })}
      />
      <ErrorLine onRetry={retry}>{sections.error}</ErrorLine>
      <div className="row">
        <SearchField
          label={t("common.actions.search")}
          placeholder={t("services.search")}
          takesCodes={false}
          value={search.query}
          onValue={(query) => setSearch({ ...search, query, page: 1 })}
        />
      </div>
      <ErrorLine onRetry={retry}>{error}</ErrorLine>
      {loading && !result && (
        <div role="status">
          <EmptyState title={t("services.loading")} />
        </div>
      )}
      {result?.items.length === 0 && (
        <EmptyState icon={ConciergeBell} title={t(search.query === "" ? "services.noActive" : "services.noResults")} />
      )}
      <div className={styles.tiles} aria-busy={loading}>
        {result?.items.map((service) => (
          <ServiceTile key={service.id} service={service} onSelect={onSelect} />
        ))}
      </div>
      {result && result.total > result.items.length && (
        <Pager {...result} busy={loading} onPage={(page) => setSearch({ ...search, page })} />
      )}
    </Modal>
  );
}

/**
 * The label replaces the button's content as its accessible name, so the price has to be repeated
 * in it. The description is not part of that name.
 */
function ServiceTile({ service, onSelect }: { service: ProductDetail } & Pick<ServicePickerProps, "onSelect">) {
  const { t } = useI18n();
  const amountText = useAmountText();
  const { name, description, imagePath, salePriceCents } = service;
  return (
    <button
      type="button"
      className={styles.tile}
      aria-label={`${t("services.addNamed", { name })} · ${amountText(salePriceCents)}`}
      onClick={() => onSelect(service)}
    >
      <ServiceImage imagePath={imagePath} name={name} decorative className={styles.image} />
      <b title={name}>{name}</b>
      {description && <small>{description}</small>}
      <span className={classNames("row", styles.price)}>
        <Money cents={salePriceCents} />
        <Plus className="icon push soft" />
      </span>
    </button>
  );
}
