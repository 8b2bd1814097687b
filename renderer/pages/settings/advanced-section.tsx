/*
 * Presents fixed information about the advanced modules and lets permitted users export the
 * technical logs. The export runs through an action bound to the failure that the parent passes
 * in, which supplies the busy state of the button. The outcome is told by a toast.
 */
import { Download } from "lucide-react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { errorMessage } from "../../shell/errors.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { Button, Card, Notice, RecordRow, Records } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";

/**
 * Each name forms two translation keys: "taxes" reads settings.advanced.taxes and
 * settings.advanced.taxesDescription. A new name needs both texts.
 */
const modules = ["taxes", "access", "backup"] as const;

export function AdvancedSection({ failure }: { failure: Failure }) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const exporting = useAction(failure);

  // Cancelling is a normal outcome and gets a toast without the "good" tone. A rejected call
  // reaches neither toast; it passes to the action, which was given errorMessage for that case.
  async function exportTechnicalLogs() {
    const { cancelled } = await service.logging.export({ token });
    if (cancelled) notify(t("settings.advanced.supportLogsCancelled"));
    else notify(t("settings.advanced.supportLogsExported"), "good");
  }

  return (
    <>
      <Card flush heading={t("settings.advanced.modulesTitle")} description={t("settings.advanced.modulesDescription")}>
        <Records>
          {modules.map((name) => (
            <RecordRow key={name}>
              <b>{t(`settings.advanced.${name}`)}</b>
              <span className="soft">{t(`settings.advanced.${name}Description`)}</span>
            </RecordRow>
          ))}
        </Records>
      </Card>
      {can("logs.export") && (
        <Card heading={t("settings.advanced.supportLogs")} description={t("settings.advanced.supportLogsDescription")}>
          <Button
            type="button"
            variant="secondary"
            icon={Download}
            loading={exporting.isBusy}
            onClick={() => exporting.run(exportTechnicalLogs, { failed: errorMessage })}
          >
            {t("common.actions.export")}
          </Button>
        </Card>
      )}
      <Notice title={t("settings.advanced.compatibility")}>{t("settings.advanced.compatibilityDescription")}</Notice>
    </>
  );
}
