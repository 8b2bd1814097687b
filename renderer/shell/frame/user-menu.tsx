/*
 * Draws the signed-in person as a button at the foot of the sidebar and, in a popup, a menu with
 * the settings and the sign-out. UserMenu holds only where the menu was opened; MenuItems handles
 * focus, keys and signing out, and closes the menu through the callback it is given. Person is
 * drawn twice, in the button and at the head of the menu.
 */
import { GraduationCap, LogOut, Settings, Shield, UserRound } from "lucide-react";
import { type KeyboardEvent, useRef, useState } from "react";
import { useLocation } from "react-router";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeMode } from "../contexts/runtime-mode.tsx";
import { useFailureToast } from "../contexts/toast.tsx";
import { userInitials } from "../format.ts";
import { useBusy } from "../hooks/use-busy.ts";
import { useDialogFocus } from "../hooks/use-dialog-focus.ts";
import { mayLeavePage } from "../hooks/use-leave-guard.ts";
import { Badge, classNames, PageLink, Popup } from "../kit/index.ts";
import { roleLabel } from "../role-label.ts";
import styles from "./frame.module.css";

export function UserMenu() {
  const trigger = useRef<HTMLButtonElement>(null);
  // The router gives each navigation a new key, even one to the path already shown, which
  // comparing paths would miss.
  const { key: place } = useLocation();
  // The menu remembers the location at which it was opened, so that navigating closes it.
  const [openedAt, setOpenedAt] = useState<string | null>(null);
  // Derived and not stored, so no effect has to close the menu after a navigation. Null equals no
  // key and means closed.
  const isOpen = openedAt === place;
  const close = () => setOpenedAt(null);
  return (
    <>
      <button
        ref={trigger}
        type="button"
        className={styles.user}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpenedAt(isOpen ? null : place)}
      >
        <Person />
        <span className="push soft" aria-hidden="true">
          ›
        </span>
      </button>
      <Popup open={isOpen} anchor={trigger} onClose={close} className={styles.userMenu}>
        <MenuItems onClose={close} />
      </Popup>
    </>
  );
}

function Person() {
  const { t } = useI18n();
  const { user } = useAuth();
  // An empty full name falls through to the username as well, which ?? would not do.
  const name = user?.fullName || user?.username || t("common.messages.unknownUser");
  return (
    <>
      <span className="initials" aria-hidden="true">
        {userInitials(name)}
      </span>
      <span className={styles.person}>
        <b className="cut">{name}</b>
        <span className="soft cut">{roleLabel(user?.roleName, t)}</span>
      </span>
    </>
  );
}

function MenuItems({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { can, logout } = useAuth();
  const { isTraining } = useRuntimeMode();
  const notifyFailure = useFailureToast();
  const [isLeaving, whileLeaving] = useBusy();
  const menu = useRef<HTMLDivElement>(null);
  // The selector leaves out disabled entries such as the profile, which can't take the focus.
  const keepTabInside = useDialogFocus(menu, "[role=menuitem]:enabled");

  // The question about leaving the page comes before the logout, since afterwards it would be too
  // late to stay. The entry is disabled from the question until the logout has ended, and a failed
  // logout becomes a toast.
  const signOut = () =>
    whileLeaving(async () => {
      if (await mayLeavePage()) await logout().catch(notifyFailure);
    });
  // Up and down move between the buttons; other keys go on to keepTabInside, or Tab would no
  // longer be held in the menu.
  function followKeys(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return keepTabInside(event);
    // Otherwise the arrow would scroll what lies around the menu too.
    event.preventDefault();
    // Read at each press, because signing out disables its button.
    const items = [...(menu.current?.querySelectorAll<HTMLElement>("button:enabled") ?? [])];
    const current = items.indexOf(document.activeElement as HTMLElement);
    // Wraps at both ends. With three entries, down from the last gives 3 % 3 = 0, the first; up
    // from the first gives -1, which at() reads as the last. Without entries the remainder is NaN,
    // at() finds nothing and no focus moves.
    items.at((current + step) % items.length)?.focus();
  }

  const StatusIcon = isTraining ? GraduationCap : Shield;
  return (
    <div ref={menu} role="menu" tabIndex={-1} aria-label={t("common.messages.unknownUser")} onKeyDown={followKeys}>
      <div className={classNames("row", styles.userMenuHead)}>
        <Person />
      </div>
      <p className="row small soft">
        <StatusIcon className="icon" />
        {t(isTraining ? "training.modeBar.label" : "nav.shell.secureOfflineMode")}
      </p>
      <button type="button" role="menuitem" disabled>
        <UserRound className="icon" />
        {t("nav.shell.profile")}
        <Badge className="push">{t("common.soon")}</Badge>
      </button>
      {can("settings.read") && (
        <PageLink to="/settings" role="menuitem" onClick={onClose}>
          <Settings className="icon" />
          {t("nav.items.settings")}
        </PageLink>
      )}
      <button type="button" role="menuitem" className={styles.signOut} disabled={isLeaving} onClick={signOut}>
        <LogOut className="icon" />
        {t("nav.shell.logout")}
      </button>
    </div>
  );
}
