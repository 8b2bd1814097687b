// The first page after signing in.
import { matchPath } from "react-router";
import type { PermissionKey } from "../shared/access/permission-catalog.ts";
import { pageRoutes } from "./routes.tsx";
import { isItemShown, navGroups, type Viewer } from "./shell/frame/navigation.ts";
import { isAdmitted } from "./shell/route-guard.ts";

/** These pages have neither a guard nor a condition in the menu: they say themselves what is missing. */
const ownPermissions: Readonly<Record<string, PermissionKey>> = { "/": "reports.sales.view", "/sales": "pos.access" };

const menuItems = navGroups.flatMap(({ items }) => items);

/**
 * The page that was open before, which may be somebody else's. Whoever may not see it begins at the till, or in training
 * with the missions, or else on the first page of the menu that they may see.
 */
export function startPath(openPath: string, viewer: Viewer): string {
  const workPath = viewer.isTraining ? "/training" : "/sales";
  return [openPath, workPath, ...menuItems.map(({ to }) => to)].find((path) => maySee(path, viewer)) ?? openPath;
}

function maySee(path: string, viewer: Viewer): boolean {
  const permission = ownPermissions[path];
  const item = menuItems.find(({ to }) => matchPath({ path: to, end: to === "/" }, path));
  const guard = pageRoutes.find((route) => matchPath(route.path, path))?.guard;
  return (
    (!permission || viewer.can(permission)) &&
    (!item || isItemShown(item, viewer)) &&
    (!guard || isAdmitted(guard, viewer.can))
  );
}
