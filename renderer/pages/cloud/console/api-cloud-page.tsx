/*
 * Shows the cloud console as a page of its own, with a way back only for users who may read the
 * settings.
 */
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useGoTo } from "../../../shell/hooks/use-go-to.ts";
import { ApiCloudModuleContent } from "./cloud-console.tsx";

export function ApiCloudPage() {
  const { can } = useAuth();
  const goTo = useGoTo();
  return (
    <main className="page">
      <ApiCloudModuleContent onBack={can("settings.read") ? () => goTo("/settings") : undefined} />
    </main>
  );
}
