import { Suspense, useState } from "react";
import { Outlet, useLocation } from "react-router";
import { useAuth } from "../contexts/auth.tsx";
import { useRuntimeMode } from "../contexts/runtime-mode.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { Questions } from "../kit/index.ts";
import { NewsWatch } from "../news-watch.tsx";
import { ActionStack } from "./action-stack.tsx";
import { BackupNotice } from "./backup-notice.tsx";
import { type CashPanel, CashPanels } from "./cash-panels.tsx";
import styles from "./frame.module.css";
import { LockOverlay } from "./lock-overlay.tsx";
import { isAutoHideSidebarRoute } from "./navigation.ts";
import { Sidebar } from "./sidebar.tsx";
import { TrainingBar } from "./training-bar.tsx";
import { Workspace } from "./workspace.tsx";

/** The frame of every page after signing in. */
export function AppShell() {
  const { isSessionLocked } = useAuth();
  const { isTraining } = useRuntimeMode();
  const { pathname } = useLocation();
  const isTill = pathname === "/sales";
  const isAutoHide = isAutoHideSidebarRoute(pathname, useRuntimeSettings().settings?.autoHideSidebarRoutes);
  const { isMenuHidden, toggleMenu, openPanel, setOpenPanel } = useFrameState(isTill, isAutoHide);
  const hasStack = isTill || isAutoHide;

  return (
    <>
      {/* The page is inert behind the lock, or a PIN could be typed in clear text into one of its fields. */}
      <div className={styles.shell} data-frame inert={isSessionLocked}>
        {isTraining ? <TrainingBar /> : <BackupNotice />}
        {!(hasStack && isMenuHidden) && <Sidebar />}
        <Workspace hasStack={hasStack}>
          {hasStack && (
            <ActionStack
              isMenuHidden={isMenuHidden}
              onMenuToggle={toggleMenu}
              till={isTill ? { openPanel, onOpenPanel: setOpenPanel } : null}
            />
          )}
          <Suspense>
            <Outlet />
          </Suspense>
        </Workspace>
      </div>
      {isTill && <CashPanels openPanel={openPanel} onClose={() => setOpenPanel(null)} />}
      <Questions />
      <NewsWatch />
      {isSessionLocked && <LockOverlay />}
    </>
  );
}

interface FrameState {
  /** Which kind of page it belongs to. */
  isTill: boolean;
  isAutoHide: boolean;
  isMenuHidden: boolean;
  openPanel: CashPanel | null;
}

/** Menu and panels start anew when another kind of page opens; among pages of one kind the user's choice stays. */
function useFrameState(isTill: boolean, isAutoHide: boolean) {
  const fresh: FrameState = { isTill, isAutoHide, isMenuHidden: isAutoHide, openPanel: null };
  const [state, setState] = useState(fresh);
  const isOfThisKind = state.isTill === isTill && state.isAutoHide === isAutoHide;
  if (!isOfThisKind) setState(fresh);
  const { isMenuHidden, openPanel } = isOfThisKind ? state : fresh;
  return {
    isMenuHidden,
    openPanel,
    toggleMenu: () => setState((old) => ({ ...old, isMenuHidden: !old.isMenuHidden })),
    setOpenPanel: (panel: CashPanel | null) => setState((old) => ({ ...old, openPanel: panel })),
  };
}
