/*
 * Loads the settings and chooses between the frame, a loading text, an error with a retry, and a
 * notice that a permission is missing. The states of updates and devices are held here, above the
 * frame, and handed down.
 */
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { errorMessage } from "../../shell/errors.ts";
import { useFailure } from "../../shell/hooks/use-failure.ts";
import { useLatest } from "../../shell/hooks/use-latest.ts";
import { EmptyState, ErrorLine } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { useDevices } from "./devices/use-devices.ts";
import { reachableSections } from "./sections.ts";
import { SettingsFrame } from "./settings-frame.tsx";
import { useUpdates } from "./updates/use-updates.ts";

export function SettingsPage() {
  const { t } = useI18n();
  const token = useToken();
  // Taking the first section out lets the check below prove to the compiler that the list for the
  // frame isn't empty.
  const [firstSection, ...otherSections] = reachableSections(useAuth().can);
  const settings = useLatest(() => service.settings.get({ token }), [token], { forgets: true });
  const failure = useFailure();
  const updates = useUpdates(failure);
  const devices = useDevices();

  // Data is tested before the error, so while settings are held, a load error doesn't replace the
  // frame and its unsaved draft.
  if (firstSection && settings.data) {
    return (
      <SettingsFrame
        loaded={settings.data}
        onSaved={settings.setData}
        sections={[firstSection, ...otherSections]}
        failure={failure}
        updates={updates}
        devices={devices}
      />
    );
  }
  return (
    <main className="page">
      {firstSection && settings.error ? (
        <ErrorLine onRetry={settings.reload}>{errorMessage(settings.error)}</ErrorLine>
      ) : (
        <EmptyState title={t(firstSection ? "settings.page.loading" : "users.permissionRequired")} className="grow" />
      )}
    </main>
  );
}
