import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Thumb } from "../../../shell/kit/index.ts";
import { ServiceImage } from "../../catalog/services/service-image.tsx";
import { isService, type Sellable } from "./sellable.ts";

/** The image of a row or a tile: the variant's, else the product's, else a sign. */
export function SellableImage({ sellable, className }: { sellable: Sellable; className?: string }) {
  const { t } = useI18n();
  const { product, variant, name } = sellable;
  if (isService(sellable)) return <ServiceImage imagePath={product.imagePath} name={name} decorative />;
  return (
    <Thumb
      image={variant?.imagePath}
      fallbackImage={product.imagePath}
      alt={t("sales.posUi.imageAlt", { name })}
      missingLabel={t("sales.posUi.imageUnavailable")}
      className={className}
    />
  );
}
