/*
 * Draws the sidebar: the store's name, the button to the till, the permitted groups of entries and
 * the user menu. The entries come from navGroups, filtered anew at each render by the viewer's
 * rights and the training mode. NavLink marks the current entry with aria-current, and the effect
 * in Sidebar finds it by that mark to scroll it into view.
 */
import { CreditCard, Store } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";
import { useLocation, useMatch } from "react-router";
import { Brand } from "../brand.tsx";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeMode } from "../contexts/runtime-mode.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { classNames, PageLink, ScrollArea } from "../kit/index.ts";
import { storedWords } from "../stored-words.ts";
import styles from "./frame.module.css";
import { isItemShown, navGroups } from "./navigation.ts";
import { UserMenu } from "./user-menu.tsx";

export function Sidebar() {
  const { t } = useI18n();
  const { can } = useAuth();
  const { isTraining } = useRuntimeMode();
  // Settings that haven't loaded, a blank name, or one of which storedWords leaves nothing all end
  // at the application's name.
  const storeName = storedWords(useRuntimeSettings().settings?.companyName.trim() ?? "") || t("common.appName");
  // Groups are filtered after their entries, so that no heading stands above an empty list.
  // Somebody without permissions outside training keeps one group, with the dashboard in it.
  const groups = navGroups
    .map(({ labelKey, items }) => ({
      labelKey,
      items: items.filter((item) => isItemShown(item, { isTraining, can })),
    }))
    .filter(({ items }) => items.length > 0);
  const menu = useRef<HTMLElement>(null);
  const { pathname } = useLocation();

  // biome-ignore lint/correctness/useExhaustiveDependencies: on a low screen the entry of the new page may be out of sight
  useEffect(() => {
    // Effects run after the DOM has been updated, so the mark already sits on the new entry. With
    // "nearest" the list stays still if that entry is in sight.
    menu.current?.querySelector("[aria-current]")?.scrollIntoView({ block: "nearest" });
  }, [pathname]);

  return (
    <aside className={styles.sidebar} data-sidebar>
      <Brand icon={Store} className={styles.logo}>
        <b>{t("common.appName")}</b>
        <div className="small soft cut" title={storeName}>
          {storeName}
        </div>
      </Brand>
      <NavLink to="/sales" className={classNames("button secondary", styles.toTill)}>
        <CreditCard className="icon" />
        {t("nav.items.pos")}
      </NavLink>
      <ScrollArea>
        <nav ref={menu}>
          {groups.map(({ labelKey, items }) => (
            <section key={labelKey}>
              <h3>{t(labelKey)}</h3>
              {items.map(({ to, labelKey, icon: ItemIcon }) => (
                <NavLink key={to} to={to}>
                  <ItemIcon className="icon" />
                  {t(labelKey)}
                </NavLink>
              ))}
            </section>
          ))}
        </nav>
      </ScrollArea>
      <UserMenu />
    </aside>
  );
}

function NavLink({ to, ...rest }: { to: string; className?: string; children: ReactNode }) {
  // An entry stays current on the pages below it, as "/products" does on "/products/new". The root
  // has to match exactly, or the dashboard would be current on every page.
  const isCurrent = useMatch({ path: to, end: to === "/" }) !== null;
  return <PageLink to={to} aria-current={isCurrent ? "page" : undefined} {...rest} />;
}
