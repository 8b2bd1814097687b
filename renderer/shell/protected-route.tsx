import type { ReactNode } from "react";
import type { PermissionKey } from "../../shared/access/permission-catalog.ts";
import { useAuth } from "./contexts/auth.tsx";
import { useI18n } from "./contexts/i18n.tsx";
import { Card, NotAllowed, PageHead } from "./kit/index.ts";
import { WayToWork } from "./way-to-work.tsx";

export interface RouteGuard {
  /** At least one of these. */
  anyOf: readonly PermissionKey[];
  /** And every one of these. */
  allOf?: readonly PermissionKey[];
}

export function ProtectedRoute({ anyOf, allOf = [], children }: RouteGuard & { children: ReactNode }) {
  const { can } = useAuth();
  return allOf.every(can) && anyOf.some(can) ? children : <AccessDeniedPage />;
}

function AccessDeniedPage() {
  const { t } = useI18n();
  return (
    <main className="page">
      <PageHead eyebrow={t("common.messages.security")} title={t("common.messages.accessDeniedTitle")} />
      <Card>
        <NotAllowed title={t("common.messages.accessDeniedDescription")} action={<WayToWork />} />
      </Card>
    </main>
  );
}
