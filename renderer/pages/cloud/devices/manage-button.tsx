/*
 * A button that is disabled whenever a restriction applies, with the reason as its title.
 */
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button } from "../../../shell/kit/index.ts";
import type { Restriction } from "./capabilities.ts";

interface ManageButtonProps {
  /**
   * Null permits the edit; any other value ends the translation key of the reason.
   */
  restriction: Restriction;
  /**
   * Disables without giving a reason.
   */
  disabled?: boolean;
  onClick: () => void;
}

/** Begins the edit of an installation's capabilities, or says why they are read only. */
export function ManageButton({ restriction, disabled, onClick }: ManageButtonProps) {
  const { t } = useI18n();
  return (
    <Button
      variant="secondary"
      size="sm"
      title={restriction ? t(`users.cloudDevices.permissions.${restriction}`) : undefined}
      disabled={disabled || restriction !== null}
      onClick={onClick}
    >
      {t("users.cloudDevices.permissions.manage")}
    </Button>
  );
}
