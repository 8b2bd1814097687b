/*
 * Draws a service as one large button with its image, texts, price and status, which calls
 * `onEdit` when pressed. It holds no state: what it shows comes from its props.
 */
import { Pencil } from "lucide-react";
import { useAmountText } from "../../../shell/amount.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Badge, classNames, Money } from "../../../shell/kit/index.ts";
import type { ProductDetail } from "../records.ts";
import { ServiceImage } from "./service-image.tsx";
import styles from "./services.module.css";

interface ServiceCardProps {
  service: ProductDetail;
  /**
   * Undefined leaves the section out of both the visible texts and the spoken description.
   */
  sectionName: string | undefined;
  disabled: boolean;
  onEdit: () => void;
}

export function ServiceCard({ service, sectionName, disabled, onEdit }: ServiceCardProps) {
  const { t } = useI18n();
  const amountText = useAmountText();
  const { name, description, imagePath, salePriceCents, active } = service;
  // Used twice, in the badge and in the spoken description, so the two cannot differ.
  const status = t(active ? "common.status.active" : "common.status.inactive");
  // The `aria-label` replaces the button's content for screen readers, so price, status and
  // section are repeated in the description. Empty parts are filtered out first: without a section
  // it has two parts and one separator.
  return (
    <button
      type="button"
      className={styles.service}
      aria-label={t("services.editNamed", { name })}
      aria-description={[amountText(salePriceCents), status, sectionName].filter(Boolean).join(" · ")}
      disabled={disabled}
      onClick={onEdit}
    >
      <ServiceImage imagePath={imagePath} name={name} decorative className="photo" />
      <span className={styles.texts}>
        <b title={name}>{name}</b>
        {sectionName && <small className="cut">{sectionName}</small>}
        {description && <small className="cut">{description}</small>}
        <Money cents={salePriceCents} className={styles.price} />
      </span>
      <span className={classNames("row", styles.foot)}>
        <Badge tone={active ? "success" : "neutral"} plain={active}>
          {status}
        </Badge>
        <span className="row push small soft">
          <Pencil className="icon" />
          {t("common.actions.edit")}
        </span>
      </span>
    </button>
  );
}
