/*
 * Shows the services catalogue with search, status and section filters, paging, and dialogs to
 * create or edit services and sections. The `search` state drives the catalogue request, and
 * `revision` is shared by the catalogue and section hooks, so raising it refreshes both. A
 * finished dialog closes itself through the page and then triggers that refresh. Changes stay
 * disabled until the data they depend on has loaded.
 */
import { ConciergeBell, Plus } from "lucide-react";
import { useState } from "react";
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  Button,
  EmptyState,
  ErrorLine,
  PageHead,
  Pager,
  RefreshButton,
  SearchForm,
  Select,
} from "../../../shell/kit/index.ts";
import type { ProductDetail } from "../records.ts";
import { SectionDialog } from "./section-dialog.tsx";
import { ServiceCard } from "./service-card.tsx";
import { ServiceDialog } from "./service-dialog.tsx";
import { ServiceSectionBar } from "./service-section-bar.tsx";
import styles from "./services.module.css";
import type { ServiceSection } from "./services-client.ts";
import { type SectionFilter, useServiceCatalog, useServiceSections } from "./use-services.ts";

const statusLabels = {
  ALL: "common.filters.all",
  ACTIVE: "common.filters.active",
  INACTIVE: "common.filters.inactive",
} as const;

interface Search {
  query: string;
  status: keyof typeof statusLabels;
  sectionId: SectionFilter;
  page: number;
}

/**
 * The starting search, restored after a section has changed. Pages count from 1.
 */
const everyService: Search = { query: "", status: "ALL", sectionId: undefined, page: 1 };

/** Holds null while a new one is being created. */
type Dialog = { service: ProductDetail | null } | { section: ServiceSection | null };

export function ServicesPage() {
  const { t } = useI18n();
  const { can, isSessionLocked } = useAuth();
  const [search, setSearch] = useState(everyService);
  const [revision, setRevision] = useState(0);
  // One state serves both dialogs, so at most one is open. The key that is present, `service` or
  // `section`, tells which.
  const [dialog, setDialog] = useState<Dialog | null>(null);
  const { result, loading, error } = useServiceCatalog(
    search.query,
    search.status,
    search.page,
    revision,
    search.sectionId,
  );
  const bar = useServiceSections(false, revision);

  // Each filter change returns to page 1. Someone on page 4 of all services who picks a section
  // with five of them would otherwise ask for a page that has no rows. The pager sets the page
  // directly and must not go through here.
  const filter = (change: Partial<Search>) => setSearch({ ...search, ...change, page: 1 });
  // The number itself means nothing; the hooks ask again because it differs from the last one.
  const reload = () => setRevision((now) => now + 1);
  const close = () => setDialog(null);

  // A locked session blocks changes even for a user who has the permission.
  const canChange = can("services.manage") && !isSessionLocked;
  // After a failure the hook returns an empty list, so the length cannot tell "no sections" from
  // "not known". The service dialog gets null in the second case.
  const hasSections = !bar.loading && bar.error === null;
  // Also waits for the catalogue: after a save, the reload keeps this false until the new list has
  // arrived, and a failed load leaves `result` null.
  const canSave = canChange && hasSections && !loading && result !== null;
  return (
    <main className="page">
      <PageHead title={t("services.title")} description={t("services.description")}>
        <RefreshButton loading={loading} onClick={reload} />
        <Button icon={Plus} disabled={!canSave} onClick={() => setDialog({ service: null })}>
          {t("services.create")}
        </Button>
      </PageHead>
      <SearchForm
        label={t("services.search")}
        placeholder={t("services.search")}
        value={search.query}
        onValue={(query) => filter({ query })}
        onSearch={() => {
          // An empty change only goes back to page 1. The query already follows the typing, so
          // submitting the same text alters no filter, and the reload is what makes the request
          // run again.
          filter({});
          reload();
        }}
      >
        <Select
          aria-label={t("services.status")}
          title={t("services.status")}
          fullWidth={false}
          value={search.status}
          onValue={(status) => filter({ status: status as Search["status"] })}
        >
          {Object.entries(statusLabels).map(([status, label]) => (
            <option key={status} value={status}>
              {t(label)}
            </option>
          ))}
        </Select>
      </SearchForm>
      <ServiceSectionBar
        sections={bar.sections}
        selectedId={search.sectionId}
        disabled={!canChange || !hasSections}
        onSelect={(sectionId) => filter({ sectionId })}
        onAdd={() => setDialog({ section: null })}
        onRename={(section) => setDialog({ section })}
      />
      <ErrorLine onRetry={reload}>{bar.error === error ? null : bar.error}</ErrorLine>
      <ErrorLine onRetry={reload}>{error}</ErrorLine>
      {loading && !result && (
        <div role="status">
          <EmptyState title={t("services.loading")} />
        </div>
      )}
      {result?.total === 0 && (
        <EmptyState icon={ConciergeBell} title={t(search.query === "" ? "services.empty" : "services.noResults")} />
      )}
      <div className={styles.services} aria-busy={loading}>
        {result?.items.map((service) => (
          <ServiceCard
            key={service.id}
            service={service}
            sectionName={bar.sections.find(({ id }) => id === service.categoryId)?.name}
            // While the list loads, a card may still hold the values from before a save.
            disabled={!canChange || loading}
            onEdit={() => setDialog({ service })}
          />
        ))}
      </div>
      {result && result.total > result.items.length && (
        <Pager {...result} busy={loading} onPage={(page) => setSearch({ ...search, page })} />
      )}
      {dialog && "service" in dialog && (
        <ServiceDialog
          service={dialog.service}
          sections={hasSections ? bar.sections : null}
          shownSectionId={search.sectionId}
          canSave={canSave}
          onClose={close}
          onSaved={() => {
            close();
            reload();
          }}
        />
      )}
      {dialog && "section" in dialog && (
        <SectionDialog
          section={dialog.section}
          onClose={close}
          onChanged={(sectionId) => {
            close();
            // Starts from the full default search, so that an earlier text or status does not
            // narrow the list shown for the section that the dialog reports.
            setSearch({ ...everyService, sectionId });
            reload();
          }}
        />
      )}
    </main>
  );
}
