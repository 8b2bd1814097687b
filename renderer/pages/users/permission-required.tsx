/*
 * Shows a locked empty state in place of content that needs a permission; the caller does the
 * check and passes translation keys, not finished text.
 */
import { Lock } from "lucide-react";
import type { LabelKey } from "../../../shared/translations/index.ts";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { EmptyState } from "../../shell/kit/index.ts";

interface PermissionRequiredProps {
  /**
   * Falls back to the general "permission required" title.
   */
  title?: LabelKey;
  /** Names the missing permission. */
  text: LabelKey;
}

export function PermissionRequired({ title = "users.permissionRequired", text }: PermissionRequiredProps) {
  const { t } = useI18n();
  return (
    <EmptyState icon={Lock} title={t(title)}>
      {t(text)}
    </EmptyState>
  );
}
