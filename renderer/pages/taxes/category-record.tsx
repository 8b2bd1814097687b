/*
 * Draws one tax category as a row with its name, status, code, description and a badge for each
 * linked rate. It keeps no state of its own: the parent decides what is selected or default and
 * handles both buttons. Editing depends on the taxes.update permission, whereas the preview
 * depends on the category being active, because the preview panel offers active categories only.
 */
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Badge, Button, classNames, RecordRow } from "../../shell/kit/index.ts";
import { rateLabel, type TaxCategory } from "./records.ts";
import styles from "./taxes.module.css";

interface CategoryRecordProps {
  category: TaxCategory;
  isSelected: boolean;
  /**
   * Decided by the parent; the row shows the badge without looking at the settings.
   */
  isDefault: boolean;
  onEdit: () => void;
  onPreview: () => void;
}

export function CategoryRecord({ category, isSelected, isDefault, onEdit, onPreview }: CategoryRecordProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  // Inactive rates stay in this list and get a neutral badge with a title, so the note about
  // missing rates appears only when nothing at all is linked.
  const { name, code, description, active, rates } = category;
  return (
    <RecordRow current={isSelected} className={classNames(!active && "soft")}>
      <div className="row">
        <h3 className="cut" title={name}>
          {name}
        </h3>
        {isDefault && <Badge tone="success">{t("taxes.categories.default")}</Badge>}
        <Badge className="push" tone={active ? "success" : "warning"}>
          {t(active ? "common.status.active" : "common.status.inactive")}
        </Badge>
      </div>
      <small>
        {code} · {description ?? t("taxes.categories.noDescription")}
      </small>
      <div className={styles.pills}>
        {rates.map((rate) => (
          <Badge
            key={rate.id}
            tone={rate.active ? "info" : "neutral"}
            title={rate.active ? undefined : t("taxes.rates.inactive")}
          >
            {rateLabel(rate)}
          </Badge>
        ))}
        {rates.length === 0 && <span className={styles.noRate}>{t("taxes.rates.noLinked")}</span>}
        <div className="row push">
          <Button variant="secondary" size="sm" disabled={!can("taxes.update")} onClick={onEdit}>
            {t("common.actions.edit")}
          </Button>
          <Button variant="secondary" size="sm" disabled={!active} onClick={onPreview}>
            {t("taxes.categories.usePreview")}
          </Button>
        </div>
      </div>
    </RecordRow>
  );
}
