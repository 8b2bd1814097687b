import { useAuth } from "./contexts/auth.tsx";
import { useI18n } from "./contexts/i18n.tsx";
import { useRuntimeMode } from "./contexts/runtime-mode.tsx";
import { PageLink } from "./kit/index.ts";

/** Leads from a page that the user may not see to the till, or to the missions of the training profile. */
export function WayToWork() {
  const { t } = useI18n();
  const { can } = useAuth();
  const { isTraining } = useRuntimeMode();
  if (!isTraining && !can("pos.access")) return null;
  return (
    <PageLink to={isTraining ? "/training" : "/sales"} className="button primary">
      {t(isTraining ? "nav.shell.toTraining" : "nav.shell.toTill")}
    </PageLink>
  );
}
