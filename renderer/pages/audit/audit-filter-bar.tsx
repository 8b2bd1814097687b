/*
 * Collects the audit filters in local state and hands the whole form to `onApply` on submit. Every
 * control is bound through `field`, so a keystroke updates the draft here and leaves the loaded
 * log alone. The text goes out exactly as typed: `toAuditFilters` trims it and drops blanks later,
 * when a request is built. That is also why the "all" options carry an empty value, which ends up
 * as no filter.
 */
import { useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, DateField, Field, NamedOptions, SelectField, submitOnly } from "../../shell/kit/index.ts";
import styles from "./audit.module.css";
import { resultLabels } from "./audit-entry.ts";
import { type AuditFilterForm, emptyFilters, type UserOption } from "./audit-filters.ts";

interface AuditFilterBarProps {
  users: readonly UserOption[];
  isLoading: boolean;
  onApply: (filters: AuditFilterForm) => void;
}

/** What is typed here changes nothing until it is applied. */
export function AuditFilterBar({ users, isLoading, onApply }: AuditFilterBarProps) {
  const { t } = useI18n();
  const [form, setForm] = useState(emptyFilters);
  // The same `name` picks the value to read and, as a computed key, the one to write. Typing
  // "stock" in `field("action")` stores `{ ...now, action: "stock" }` and keeps the other six
  // values. The updater function works on the latest state, so changes batched together don't
  // overwrite each other.
  const field = (name: keyof AuditFilterForm) => ({
    value: form[name],
    onValue: (value: string) => setForm((now) => ({ ...now, [name]: value })),
  });
  const narrow = { className: styles.filter };
  return (
    <form className="filters" aria-label={t("common.actions.filter")} onSubmit={submitOnly(() => onApply(form))}>
      <DateField label={t("audit.filters.from")} {...field("from")} />
      <DateField label={t("audit.filters.to")} {...field("to")} />
      <Field label={t("tables.columns.actions")} {...narrow} {...field("action")} />
      <Field label={t("tables.columns.entity")} {...narrow} {...field("entityType")} />
      <SelectField label={t("tables.columns.result")} {...narrow} {...field("result")}>
        <option value="">{t("common.filters.all")}</option>
        {[...resultLabels].map(([value, label]) => (
          <option key={value} value={value}>
            {t(label)}
          </option>
        ))}
      </SelectField>
      <SelectField label={t("tables.columns.user")} {...narrow} {...field("userId")}>
        <option value="">{t("common.filters.all")}</option>
        <NamedOptions of={users} />
      </SelectField>
      <Field label={t("common.actions.search")} takesCodes {...narrow} {...field("search")} />
      <Button variant="secondary" loading={isLoading}>
        {t("audit.actions.apply")}
      </Button>
    </form>
  );
}
