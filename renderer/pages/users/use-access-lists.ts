import { useRef, useState } from "react";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { askAfterUnlock } from "../../shell/after-unlock.ts";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { isSameValue } from "../../shell/same-value.ts";
import { service } from "../../shell/service.ts";
import type { AuditLogItem } from "../audit/audit-entry.ts";
import type { PermissionGroup, RoleListItem, UserSummary } from "./records.ts";

interface Rows {
  users: UserSummary;
  roles: RoleListItem;
  permissionGroups: PermissionGroup;
  auditRows: AuditLogItem;
}
type ListName = keyof Rows;
type Lists = { [Name in ListName]: readonly Rows[Name][] };

const sources: { [Name in ListName]: { needs: PermissionKey; read: (token: string) => Promise<Rows[Name][]> } } = {
  users: { needs: "users.read", read: (token) => service.users.list({ token }) },
  roles: { needs: "roles.read", read: (token) => service.roles.list({ token }) },
  permissionGroups: { needs: "permissions.read", read: (token) => service.permissions.listGrouped({ token }) },
  auditRows: {
    needs: "audit.read",
    read: async (token) => (await service.audit.list({ token, page: 1, pageSize: 300, securityOnly: true })).items,
  },
};

export const listNames = Object.keys(sources) as ListName[];

export type AccessLists = ReturnType<typeof useAccessLists>;

/** The lists that the tabs of the page share. A list is absent until it has been loaded. */
export function useAccessLists() {
  const { can } = useAuth();
  const token = useToken();
  const [lists, setLists] = useState<Partial<Lists>>({});
  const turns = useRef({ users: 0, roles: 0, permissionGroups: 0, auditRows: 0 });

  function change<Name extends ListName>(name: Name, changed: (rows: Lists[Name]) => readonly Rows[Name][]) {
    turns.current[name] += 1;
    setLists((now) => ({ ...now, [name]: changed(now[name] ?? []) }));
  }

  /** Null for a list that the user may not read. */
  async function read<Name extends ListName>(name: Name, holds = can): Promise<Rows[Name][] | null> {
    const source = sources[name];
    return holds(source.needs) ? askAfterUnlock(() => source.read(token)) : null;
  }

  /** Empties a list that the user may not read. The result is then null, as it is for an answer that was overtaken. */
  async function load<Name extends ListName>(name: Name, holds = can): Promise<Rows[Name][] | null> {
    const turn = ++turns.current[name];
    const rows = await read(name, holds);
    if (turn !== turns.current[name]) return null;
    change(name, () => rows ?? []);
    return rows;
  }

  /** For `useNews`: reads all lists, and shows them unless one has been loaded or changed meanwhile. */
  function followNews() {
    const before = { ...turns.current };
    return {
      async ask() {
        const reading = [read("users"), read("roles"), read("permissionGroups"), read("auditRows")] as const;
        const [users, roles, permissionGroups, auditRows] = await Promise.all(reading);
        return { users, roles, permissionGroups, auditRows };
      },
      show({ users, roles, permissionGroups, auditRows }: { [Name in ListName]: Rows[Name][] | null }) {
        if (!isSameValue(before, turns.current)) return false;
        change("users", () => users ?? []);
        change("roles", () => roles ?? []);
        change("permissionGroups", () => permissionGroups ?? []);
        change("auditRows", () => auditRows ?? []);
        return true;
      },
    };
  }

  return { ...lists, load, change, followNews };
}
