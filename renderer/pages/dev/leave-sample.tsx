/*
 * Shows the guard that asks before a page with pending changes is left; the check box stands in
 * for those changes.
 */
import { useState } from "react";
import { Link, useLocation } from "react-router";
import { useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { Card, Check } from "../../shell/kit/index.ts";

export function LeaveSample() {
  const [hasChanges, setChanges] = useState(false);
  const { pathname } = useLocation();
  useLeaveGuard(hasChanges, {
    title: "Quitter la page",
    text: "Les changements non enregistrés seront perdus.",
    tone: "danger",
  });
  // The root is handled apart, because "/" followed by "/plus" would give "//plus". From "/dev"
  // the link leads to "/dev/plus".
  return (
    <Card heading="useLeaveGuard" description="Demande avant de perdre ce qui n’est pas enregistré.">
      <div className="row">
        <Check label="Modifications en attente" checked={hasChanges} onCheck={setChanges} />
        <Link className="button secondary" to={`${pathname === "/" ? "" : pathname}/plus`}>
          Aller ailleurs
        </Link>
        <output data-testid="place">{pathname}</output>
      </div>
    </Card>
  );
}
