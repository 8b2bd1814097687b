/*
 * Shows a page to those whose permissions pass its guard, and to others a notice with a way
 * onwards in its place.
 */
import type { ReactNode } from "react";
import { useAuth } from "./contexts/auth.tsx";
import { useI18n } from "./contexts/i18n.tsx";
import { Card, NotAllowed, PageHead } from "./kit/index.ts";
import { isAdmitted, type RouteGuard } from "./route-guard.ts";
import { WayToWork } from "./way-to-work.tsx";

export function ProtectedRoute({ children, ...guard }: RouteGuard & { children: ReactNode }) {
  // The children are not mounted on a refusal, so their effects and requests do not start.
  return isAdmitted(guard, useAuth().can) ? children : <AccessDeniedPage />;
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
