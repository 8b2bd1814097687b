import { useI18n } from "./contexts/i18n.tsx";

export function AccessDeniedPage() {
  const { t } = useI18n();
  return (
    <main className="page">
      <header className="page-head">
        <div>
          <span className="eyebrow">{t("common.messages.security")}</span>
          <h1>{t("common.messages.accessDeniedTitle")}</h1>
          <p>{t("common.messages.accessDeniedDescription")}</p>
        </div>
      </header>
    </main>
  );
}
