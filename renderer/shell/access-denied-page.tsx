/*
 * Shows a translated page head that says access was refused; it checks no permission itself and
 * offers no action.
 */
import { useI18n } from "./contexts/i18n.tsx";
import { PageHead } from "./kit/index.ts";

export function AccessDeniedPage() {
  const { t } = useI18n();
  return (
    <main className="page">
      <PageHead
        eyebrow={t("common.messages.security")}
        title={t("common.messages.accessDeniedTitle")}
        description={t("common.messages.accessDeniedDescription")}
      />
    </main>
  );
}
