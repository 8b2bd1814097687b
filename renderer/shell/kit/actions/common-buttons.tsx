import { RefreshCw } from "lucide-react";
import { askForNews } from "../../ask-for-news.ts";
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

/** Loads a page or a list again. What other tills have just done follows as soon as the cloud has told it. */
export function RefreshButton(props: Omit<ButtonProps, "children">) {
  const { t } = useI18n();
  return (
    <Button type="button" variant="secondary" icon={RefreshCw} onClickCapture={askForNews} {...props}>
      {t("common.actions.refresh")}
    </Button>
  );
}
