/*
 * Builds the renderer's component tree and decides which screen it shows. The contexts supply the
 * boot state, the profile, the session and the settings, and AppRoutes tests them in that order:
 * boot screen, sign-in, then the pages. Signing in mounts StartPage, which picks the first path,
 * while Pages turns the route table into guarded routes inside the shell. The main process is told
 * once that the renderer is ready, as soon as the profile is known.
 */
import { useLayoutEffect, useRef } from "react";
import { Navigate, Route, Routes, useLocation, useNavigate } from "react-router";
import { pageRoutes } from "./routes.tsx";
import { BootScreen } from "./shell/boot-screen.tsx";
import { AuthProvider, useAuth } from "./shell/contexts/auth.tsx";
import { ConfiguredLanguage } from "./shell/contexts/configured-language.tsx";
import { I18nProvider, useI18n } from "./shell/contexts/i18n.tsx";
import { RuntimeModeProvider, useRuntimeMode } from "./shell/contexts/runtime-mode.tsx";
import { RuntimeSettingsProvider, useRuntimeSettings } from "./shell/contexts/runtime-settings.tsx";
import { ToastProvider, useFailureToast } from "./shell/contexts/toast.tsx";
import { TrainingProvider } from "./shell/contexts/training.tsx";
import { DoublePressGuard } from "./shell/double-press-guard.tsx";
import { AppShell } from "./shell/frame/app-shell.tsx";
import { Button, EveryFinger } from "./shell/kit/index.ts";
import { EnterLeadsOn } from "./shell/next-field.ts";
import { ProtectedRoute } from "./shell/protected-route.tsx";
import { ScannerEnterGuard } from "./shell/scanner/scanner-enter-guard.tsx";
import { service } from "./shell/service.ts";
import { LoginPage } from "./shell/sign-in/login-page.tsx";
import { ConfiguredTouchKeyboard } from "./shell/touch-keyboard/configured-touch-keyboard.tsx";
import { startPath } from "./start-page.ts";

/**
 * A provider can use the contexts of those around it but not of those inside it, so their order
 * matters when one is moved. The components beside AppRoutes stay mounted whichever screen it
 * shows.
 */
export function App() {
  return (
    <RuntimeModeProvider>
      <I18nProvider>
        <ToastProvider>
          <AuthProvider>
            <RuntimeSettingsProvider>
              <TrainingProvider>
                <RendererReadySignal />
                <ConfiguredLanguage />
                <ScannerEnterGuard />
                <EveryFinger />
                <DoublePressGuard />
                <EnterLeadsOn />
                <AppRoutes />
                <ConfiguredTouchKeyboard />
              </TrainingProvider>
            </RuntimeSettingsProvider>
          </AuthProvider>
        </ToastProvider>
      </I18nProvider>
    </RuntimeModeProvider>
  );
}

/** The window stays hidden until it is known which profile it shows. */
function RendererReadySignal() {
  const isKnown = useRuntimeMode().info !== null;
  // A ref keeps this across renders without causing one. It also holds when React's strict mode
  // runs the effect twice in development, so the signal goes out once.
  const isSent = useRef(false);
  // Other effects may wait until the page is painted, which a hidden window is not.
  useLayoutEffect(() => {
    if (!isKnown || isSent.current) return;
    isSent.current = true;
    service.runtime.rendererReady();
  }, [isKnown]);
  return null;
}

function AppRoutes() {
  const { booting, token, user } = useAuth();
  const mode = useRuntimeMode();
  const { settings, error, refresh } = useRuntimeSettings();

  // Waits for both the session and the profile. Going on earlier could show the sign-in page to
  // someone whose session is still being restored.
  if (booting || mode.booting) return <BootScreen />;
  // Booting is over but the profile is unknown, so the screen shows the error and offers to ask
  // again.
  if (!mode.info) return <BootScreen error={mode.error} onRetry={mode.refresh} />;
  if (!token || !user) return <LoginPage />;
  // StartPage stands beside the settings check, so the path is chosen even while the settings are
  // still loading or have failed.
  return (
    <>
      <StartPage />
      {settings ? (
        <Pages />
      ) : (
        <BootScreen error={error} onRetry={refresh}>
          <LeaveLockedSession />
        </BootScreen>
      )}
    </>
  );
}

/** Goes to the first page of whoever has just signed in, before any page is shown. */
function StartPage() {
  const { can } = useAuth();
  const { isTraining } = useRuntimeMode();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the first page is chosen here
  useLayoutEffect(() => {
    const path = startPath(pathname, { isTraining, can });
    // Replacing the history entry keeps the back button from returning to the path that was left.
    if (path !== pathname) void navigate(path, { replace: true });
  }, []);
  return null;
}

function Pages() {
  return (
    <Routes>
      <Route element={<AppShell />}>
        {pageRoutes.map(({ path, page: Page, guard }) => {
          const page = <Page />;
          const element = guard ? <ProtectedRoute {...guard}>{page}</ProtectedRoute> : page;
          return <Route key={path} path={path} element={element} />;
        })}
      </Route>
      <Route path="*" element={<Navigate to="/" />} />
    </Routes>
  );
}

/** The lock card belongs to the shell, which can't be shown without settings: trying again would never help. */
function LeaveLockedSession() {
  const { t } = useI18n();
  const { isSessionLocked, logout } = useAuth();
  const notifyFailure = useFailureToast();
  // An unlocked session gets no button here; the boot screen's retry is enough for it.
  if (!isSessionLocked) return null;
  return (
    <Button type="button" variant="secondary" onClick={() => logout().catch(notifyFailure)}>
      {t("nav.shell.logout")}
    </Button>
  );
}
