import { RefreshCw } from "lucide-react";
import { useI18n } from "../../contexts/i18n.tsx";
import { Button, type ButtonProps } from "./button.tsx";

/** Leaves a dialog or a form without sending it. */
export function CancelButton(props: Omit<ButtonProps, "children">) {
  const { t } = useI18n();
  return (
    <Button type="button" variant="secondary" {...props}>
      {t("common.actions.cancel")}
    </Button>
  );
}

/** Loads a page or a list again. */
export function RefreshButton(props: Omit<ButtonProps, "children">) {
  const { t } = useI18n();
  return (
    <Button type="button" variant="secondary" icon={RefreshCw} {...props}>
      {t("common.actions.refresh")}
    </Button>
  );
}
