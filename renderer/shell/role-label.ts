import { readText, storedKey, type Translate } from "../../shared/translations/index.ts";

/** A system role is stored under a code such as "CASHIER". The shop's own roles keep the names they were given. */
export function roleLabel(name: string | null | undefined, t: Translate): string {
  if (!name) return t("nav.shell.noRole");
  const key = storedKey("users.role.system", name);
  return readText(key) ? t(key) : name;
}
