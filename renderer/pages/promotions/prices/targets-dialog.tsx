/*
 * Loads one promotion in full and shows it in a modal: its conditions, then either a badge with
 * the cart-wide discount or a paged list of item prices. The page is an input of the request, so
 * turning it asks for the whole detail again with another part of the preview.
 */
import { type ReactNode, useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useCurrency } from "../../../shell/contexts/runtime-settings.tsx";
import { errorMessage } from "../../../shell/errors.ts";
import { centsFromDecimal, money } from "../../../shell/format.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { Badge, Button, EmptyState, ErrorLine, Modal, Section } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";
import { minimumLabels, shortPercent } from "../labels.ts";
import type { Promotion, PromotionDetail } from "../records.ts";
import { PriceList } from "./price-list.tsx";

/** What a promotion does at the till. */
export function PromotionTargetsDialog({
  promotion: { id, name },
  onClose,
}: {
  /**
   * Only the id and the name are taken from this record; the rest of what is shown comes from the
   * fetched detail.
   */
  promotion: Promotion;
  onClose: () => void;
}) {
  const { t } = useI18n();
  const token = useToken();
  const [page, setPage] = useState(1);
  const { data, error, isLoading, reload } = useLatest(
    () => service.promotions.get({ token, id, pricePreviewPage: page }),
    [token, id, page],
  );

  function content() {
    if (error) return <ErrorLine onRetry={reload}>{errorMessage(error)}</ErrorLine>;
    // The loading text is only for missing data. If data is still there while another page loads,
    // the list stays and is merely marked as busy.
    if (!data) return <EmptyState title={t("promotions.targets.loadingDetails")} />;
    // Offer leaves these children out for a cart-wide promotion, so the "unavailable" text can
    // appear only for the other scopes.
    return (
      <Offer promotion={data}>
        {data.pricePreview ? (
          <PriceList
            label={t("promotions.preview.title")}
            prices={data.pricePreview}
            busy={isLoading}
            onPage={setPage}
          />
        ) : (
          <p>{t("promotions.preview.unavailable")}</p>
        )}
      </Offer>
    );
  }

  // The caller's name fills the title for as long as there is no fetched detail, also when the
  // request fails.
  return (
    <Modal
      open
      size="lg"
      title={data?.name ?? name}
      onClose={onClose}
      footer={
        <Button variant="secondary" autoFocus onClick={onClose}>
          {t("common.actions.close")}
        </Button>
      }
    >
      {content()}
    </Modal>
  );
}

/** The conditions, then the discount on the whole cart or the prices that are given as children. */
function Offer({ promotion, children }: { promotion: PromotionDetail; children: ReactNode }) {
  const { t } = useI18n();
  const currency = useCurrency();
  const isCartWide = promotion.scope === "CART";
  // Cents of an amount, or basis points of a percentage.
  const discount = centsFromDecimal(promotion.discountValue);
  // Conditions that do not hold leave false or similar values here, which are filtered out before
  // the rest is joined with " / ". The minimums are added only for the whole cart.
  const conditions = [
    promotion.triggerType === "CODE" && t("promotions.preview.codeRequired"),
    promotion.requiresManager && t("promotions.form.managerRequired"),
    ...(isCartWide ? minimumLabels(promotion, t, currency) : []),
  ];
  // The comparison with false is deliberate in its effect: without a preview activeNow is
  // undefined, and no "inactive" badge appears. In the cart badge, a discount of 1000 reads as 10
  // percent or as 10.00 in the currency, depending on discountType.
  return (
    <Section
      heading={t("promotions.preview.title")}
      description={conditions.filter(Boolean).join(" / ")}
      actions={
        promotion.pricePreview?.activeNow === false && <Badge tone="warning">{t("promotions.preview.inactive")}</Badge>
      }
    >
      {isCartWide ? (
        <p className="row">
          <Badge tone="success">
            -{promotion.discountType === "PERCENTAGE" ? shortPercent(discount) : money(discount, currency)}
          </Badge>
          {t("promotions.targets.cartWide")}
        </p>
      ) : (
        children
      )}
    </Section>
  );
}
