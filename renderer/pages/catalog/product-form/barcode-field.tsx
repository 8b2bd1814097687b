import { Barcode } from "lucide-react";
import { productTextLimits } from "../../../../shared/product-limits.ts";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import type { FormFieldProps } from "../../../shell/form-fields.ts";
import { Button, Field } from "../../../shell/kit/index.ts";
import { service } from "../../../shell/service.ts";

/** For every SKU and barcode. Without `takesCodes`: the scanner's Enter would send a form that is still half empty. */
export const codeProps = { keyboard: "code", maxLength: productTextLimits.code } as const;

interface BarcodeFieldProps extends FormFieldProps {
  className?: string;
  onFailure: (error: unknown) => void;
}

/** A barcode field with a button that generates a code. */
export function BarcodeField({ onFailure, ...field }: BarcodeFieldProps) {
  const { t } = useI18n();
  const token = useToken();
  const generate = () =>
    service.products.generateBarcode({ token }).then(({ barcode }) => field.onValue(barcode), onFailure);
  return (
    <Field
      {...field}
      label={t("products.fields.barcode")}
      {...codeProps}
      action={
        <Button
          type="button"
          variant="ghost"
          icon={Barcode}
          title={t("products.actions.generate")}
          onClick={generate}
        />
      }
    />
  );
}
