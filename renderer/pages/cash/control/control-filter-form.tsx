/*
 * Draws the filter form for the cash control lists: a period, a user, a cash session and then the
 * choices that belong to the tab in view. It holds no state of its own. Each field reports a
 * partial change to the owner, which passes the merged filters back in, and submitting the form
 * calls onApply. The users and sessions on offer are gathered from the loaded rows of both lists.
 */
import { cashDrawerHardwareStatuses, cashDrawerOccasions } from "../../../../shared/cash/cash-drawer.ts";
import { cashOperationTypes } from "../../../../shared/cash/cash-operations.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, ChoiceField, SelectField, submitOnly } from "../../../shell/kit/index.ts";
import { PeriodFields } from "../../../shell/period/period-fields.tsx";
import type { CashDrawerEventView, CashOperationView } from "../records.ts";
import { type CashControlFilters, type ControlTab, type FilterOption, uniqueOptions } from "./control-filters.ts";
import { drawerReasonLabel, hardwareStatusLabel, operationStatusLabel, operationTypeLabel } from "./control-labels.ts";

/**
 * The literal types are kept by "as const", so the presets are known by name and not as plain
 * strings.
 */
const datePresets = ["TODAY", "YESTERDAY", "LAST_7", "LAST_30", "ALL", "CUSTOM"] as const;

interface FilterProps {
  filters: CashControlFilters;
  /**
   * Carries just the fields that changed, such as { user }; the owner has to merge them into the
   * filters it holds.
   */
  onChange: (change: Partial<CashControlFilters>) => void;
}

interface ControlFilterFormProps extends FilterProps {
  tab: ControlTab;
  /** The rows that are loaded: they name the users and cash days on offer. */
  operations: readonly CashOperationView[];
  openings: readonly CashDrawerEventView[];
  /**
   * Puts the submit button in its loading state; the fields themselves don't read it.
   */
  isLoading: boolean;
  onApply: () => void;
  onReset: () => void;
}

/**
 * Edits go out through onChange at once, while onApply runs on submit. The reset button has type
 * "button" so that pressing it doesn't submit the form as well.
 */
export function ControlFilterForm(props: ControlFilterFormProps) {
  const { tab, filters, operations, openings, isLoading, onChange, onApply, onReset } = props;
  const { t } = useI18n();
  // Duplicates are expected here: somebody with three operations and two openings is listed five
  // times, and uniqueOptions folds them into one option.
  const users = [
    ...operations.map((row) => ({ id: row.createdByUserId, label: row.createdByName })),
    ...openings.map((row) => ({ id: row.openedByUserId, label: row.openedByName })),
  ];
  // Both kinds of row carry the session id and reference, so one pass covers the two lists,
  // whichever tab is shown.
  const sessions = [...operations, ...openings].map((row) => ({
    id: row.cashSessionId,
    label: row.cashSessionReference,
  }));
  // The two components take the same props, so the tab only picks which one to render. Their
  // values live in filters, so a choice made on one tab isn't lost when the other replaces it.
  const ListFilters = tab === "OPERATIONS" ? OperationFilters : DrawerFilters;
  return (
    <form className="filters" aria-label={t("cashControl.filters.title")} onSubmit={submitOnly(onApply)}>
      <PeriodFields presets={datePresets} period={filters} onChange={onChange} />
      <OptionField
        label={t("tables.columns.user")}
        allLabel={t("common.filters.all")}
        found={users}
        chosen={filters.user}
        onChoose={(user) => onChange({ user })}
      />
      <OptionField
        label={t("tables.columns.cashSession")}
        allLabel={t("common.filters.allFeminine")}
        found={sessions}
        chosen={filters.cashSession}
        onChoose={(cashSession) => onChange({ cashSession })}
      />
      <ListFilters filters={filters} onChange={onChange} />
      <div className="row push">
        <Button type="button" variant="ghost" onClick={onReset}>
          {t("common.actions.reset")}
        </Button>
        <Button variant="secondary" loading={isLoading}>
          {t("common.actions.filter")}
        </Button>
      </div>
    </form>
  );
}

interface OptionFieldProps {
  label: string;
  allLabel: string;
  found: readonly FilterOption[];
  /**
   * Null stands for no narrowing and is shown as the "ALL" entry.
   */
  chosen: FilterOption | null;
  onChoose: (option: FilterOption | null) => void;
}

/**
 * Translates between the select, which deals in strings, and the filter, which holds an option
 * with its label or null.
 */
function OptionField({ label, allLabel, found, chosen, onChoose }: OptionFieldProps) {
  // The chosen option is passed along so that the select still has an entry for its value when no
  // loaded row carries that id.
  const options = uniqueOptions(found, chosen);
  // "ALL" is no option's id in the list, so the lookup finds nothing and the choice becomes null;
  // picking a real id hands back the whole option, label included.
  return (
    <SelectField
      label={label}
      value={chosen?.id ?? "ALL"}
      onValue={(value) => onChoose(options.find(({ id }) => id === value) ?? null)}
    >
      <option value="ALL">{allLabel}</option>
      {options.map((option) => (
        <option key={option.id} value={option.id}>
          {option.label}
        </option>
      ))}
    </SelectField>
  );
}

/**
 * "ALL" is put in front of the stored types and has to be caught before labelling, since
 * operationTypeLabel would treat it as a type. The impact labels include a text for ALL, so that
 * field needs no such case.
 */
function OperationFilters({ filters, onChange }: FilterProps) {
  const { t } = useI18n();
  return (
    <>
      <ChoiceField
        label={t("tables.columns.type")}
        values={["ALL", ...cashOperationTypes] as const}
        labelOf={(type) => (type === "ALL" ? t("common.filters.all") : operationTypeLabel(type, t))}
        value={filters.operationType}
        onValue={(operationType) => onChange({ operationType })}
      />
      <ChoiceField
        label={t("tables.columns.status")}
        values={["ALL", "ACTIVE", "CANCELLED"] as const}
        labelOf={(status) => (status === "ALL" ? t("common.filters.all") : operationStatusLabel(status, t))}
        value={filters.operationStatus}
        onValue={(operationStatus) => onChange({ operationStatus })}
      />
      <ChoiceField
        label={t("tables.columns.impact")}
        values={["ALL", "POSITIVE", "NEGATIVE"] as const}
        labelOf={(impact) => t(`cashControl.impact.${impact}`)}
        value={filters.operationImpact}
        onValue={(operationImpact) => onChange({ operationImpact })}
      />
    </>
  );
}

/**
 * Reasons and hardware statuses come from the shared lists, so a value added there turns up here
 * as a choice too.
 */
function DrawerFilters({ filters, onChange }: FilterProps) {
  const { t } = useI18n();
  return (
    <>
      <ChoiceField
        label={t("tables.columns.reason")}
        values={["ALL", ...cashDrawerOccasions] as const}
        labelOf={(reason) => (reason === "ALL" ? t("common.filters.allFeminine") : drawerReasonLabel(reason, t))}
        value={filters.drawerReason}
        onValue={(drawerReason) => onChange({ drawerReason })}
      />
      <ChoiceField
        label={t("tables.columns.hardwareStatus")}
        values={["ALL", ...cashDrawerHardwareStatuses] as const}
        labelOf={(status) => (status === "ALL" ? t("common.filters.all") : hardwareStatusLabel(status, t))}
        value={filters.drawerHardwareStatus}
        onValue={(drawerHardwareStatus) => onChange({ drawerHardwareStatus })}
      />
    </>
  );
}
