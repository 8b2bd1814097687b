// What the two lists of devices share: their filters, and what stands in the place of their rows.
import { ListFilter, Monitor, SearchX } from "lucide-react";
import { type ReactNode, useId } from "react";
import { searchFor } from "../../../../shared/searchable.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import {
  type Choice,
  type Column,
  DataTable,
  EmptyState,
  ErrorLine,
  SearchField,
  Section,
} from "../../../shell/kit/index.ts";
import { CloudChoiceGroup } from "../cloud-choice-group.tsx";
import styles from "./devices.module.css";

/**
 * The workspace hands one `refreshKey` to both panels, but only the active one asks for its list
 * when it changes.
 */
export interface DevicePanelProps {
  /** While false, it shows and asks nothing, but keeps its search and filter. */
  active: boolean;
  /** Each change asks for the list again. */
  refreshKey: number;
  /** Asks the owner to change `refreshKey`. */
  onRefresh: () => void;
}

/**
 * "ALL" stands for no restriction on the kind, so no real kind may have that value.
 */
export interface DeviceFilter<Kind> {
  search: string;
  kind: Kind | "ALL";
}

/** Whether a row of this kind, which shows these texts, stays in the list. */
export const passesFilter = <Kind,>(filter: DeviceFilter<Kind>, kind: Kind, texts: readonly (string | null)[]) =>
  (filter.kind === "ALL" || filter.kind === kind) && searchFor(filter.search)(...texts);

/**
 * `Kind` is the set of values of one list, so the choices, the filter and the callback can't be
 * mixed between lists.
 */
interface DeviceFiltersProps<Kind extends string> {
  texts: { search: string; placeholder: string; kinds: string; help: string };
  /**
   * Leave "ALL" out of these; `DeviceFilters` puts it in front itself.
   */
  kinds: readonly Choice<Kind>[];
  filter: DeviceFilter<Kind>;
  /**
   * Gets a whole new filter, not only the part that changed, so a caller can pass its state setter
   * directly.
   */
  onFilter: (filter: DeviceFilter<Kind>) => void;
}

/**
 * Keeps no state: each field copies the given filter and replaces its own part, so typing a search
 * keeps the chosen kind.
 */
export function DeviceFilters<Kind extends string>({ texts, kinds, filter, onFilter }: DeviceFiltersProps<Kind>) {
  const { t } = useI18n();
  // Ties the help text below to the choice group for assistive technology, with an id that is
  // unique on the page.
  const helpId = useId();
  return (
    <>
      <div className={styles.filters}>
        <SearchField
          className={styles.search}
          label={texts.search}
          placeholder={texts.placeholder}
          value={filter.search}
          onValue={(search) => onFilter({ ...filter, search })}
        />
        <CloudChoiceGroup<Kind | "ALL">
          label={texts.kinds}
          describedBy={helpId}
          options={[{ value: "ALL", label: t("users.devices.all"), icon: ListFilter }, ...kinds]}
          value={filter.kind}
          onChange={(kind) => onFilter({ ...filter, kind })}
        />
      </div>
      <p id={helpId} className="footnote">
        {texts.help}
      </p>
    </>
  );
}

interface DeviceResultsProps<Row> {
  /** Undefined until the first answer. */
  all: readonly Row[] | undefined;
  /**
   * Given beside `all` because an empty list and a filter without matches get different messages.
   */
  passing: readonly Row[];
  columns: readonly Column<Row>[];
  isLoading: boolean;
  error: unknown;
  /**
   * `count` is a node and not a string, so that a list can put a date beside its number.
   */
  texts: { loading: string; count: ReactNode; emptyTitle: string; emptyDescription: string; errorHelp?: string };
  onRetry: () => void;
}

/**
 * The cases are tried in order: an error, then an empty list, then the rows with their status
 * line.
 */
export function DeviceResults<Row extends { id: string }>({
  all,
  passing,
  columns,
  isLoading,
  error,
  texts,
  onRetry,
}: DeviceResultsProps<Row>) {
  const { t } = useI18n();
  // An error takes the place of the rows, even if an earlier answer is still at hand.
  if (error) {
    return (
      <Section>
        <ErrorLine onRetry={onRetry}>
          <p>{errorMessage(error)}</p>
          {texts.errorHelp}
        </ErrorLine>
      </Section>
    );
  }
  // Waits for the load to end, so a list that was empty before shows as loading during a refresh
  // and not as empty.
  if (all?.length === 0 && !isLoading) {
    return (
      <EmptyState icon={Monitor} title={texts.emptyTitle}>
        {texts.emptyDescription}
      </EmptyState>
    );
  }
  // Rows stay on screen during a refresh: with 12 devices of which 3 pass, the 3 remain while the
  // status line says that the list is loading. With none passing, only that line shows, and "no
  // match" waits for the answer.
  const isWaiting = isLoading || !all;
  return (
    <div aria-busy={isWaiting}>
      <p className={styles.count} role="status">
        {isWaiting ? texts.loading : texts.count}
      </p>
      {passing.length > 0 && <DataTable dense columns={columns} rows={passing} getRowKey={({ id }) => id} />}
      {passing.length === 0 && !isWaiting && (
        <EmptyState icon={SearchX} title={t("users.devices.noMatchTitle")}>
          {t("users.devices.noMatchDescription")}
        </EmptyState>
      )}
    </div>
  );
}
