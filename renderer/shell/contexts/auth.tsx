/*
 * Holds the signed-in session in React state and offers the requests that begin, lock, unlock and
 * end it. A sign-in stores token and user; effects keyed on the token then load the user again and
 * report activity while the session is unlocked. Replies that arrive later go through
 * `whileHolding`, which drops them if another session has taken over. A lock keeps the session and
 * marks it, whereas an ended session is removed. Components read all this through `useAuth`, or
 * `useToken` where a session must exist.
 */
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useState } from "react";
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import { hasResolvedPermission } from "../../../shared/access/permissions.ts";
import { errorMessage, hasSessionEnded, isRefusedByLock } from "../errors.ts";
import { service } from "../service.ts";
import { emitWindowEvent, unlockedEvent } from "../window-events.ts";
import { startActivityReports } from "./session-activity.ts";
import { useToast } from "./toast.tsx";
import { useUserNews } from "./use-user-news.ts";

type Requests = typeof service.auth;
/**
 * The first argument of the service's method, so the forms' payload types follow the service.
 */
type Payload<Name extends keyof Requests> = Parameters<Requests[Name]>[0];
type SignedInUser = Awaited<ReturnType<Requests["getCurrentUser"]>>;

export interface DeviceActivation {
  apiUrl: string;
  activationCode: string;
  deviceName: string;
}

export type Can = (permission: PermissionKey) => boolean;

interface Auth {
  token: string | null;
  user: SignedInUser | null;
  /** True until it is known whether this till needs its first setup. */
  booting: boolean;
  setupRequired: boolean;
  isSessionLocked: boolean;
  login(payload: Payload<"loginWithPassword">): Promise<void>;
  loginWithPin(payload: Payload<"loginWithPin">): Promise<void>;
  completeInitialSetup(payload: Payload<"completeInitialSetup">): Promise<void>;
  activateInitialDevice(payload: DeviceActivation): Promise<void>;
  logout(): Promise<void>;
  lockSession(): Promise<void>;
  /** Takes the PIN or the password. */
  unlockSession(secret: string): Promise<void>;
  refreshUser(): Promise<SignedInUser | null>;
  /** Decides what is shown and enabled; the service checks each request again. */
  can: Can;
}

/** Lives in memory only: whoever reloads the page signs in again. */
interface Session {
  token: string;
  user: SignedInUser;
  isLocked: boolean;
}

const AuthContext = createContext<Auth | null>(null);

export function AuthProvider({ children }: { children: ReactNode }) {
  const notify = useToast();
  // Null means not yet known and keeps `booting` true; either answer ends it.
  const [isSetupRequired, setSetupRequired] = useState<boolean | null>(null);
  const [session, setSession] = useState<Session | null>(null);
  const token = session?.token ?? null;
  const isLocked = session?.isLocked ?? false;

  useEffect(() => {
    cleanupLegacyAuthStorage();
    // A failed check counts as no setup needed, so that `booting` ends in that case too.
    readSetupStatus().then(setSetupRequired, () => setSetupRequired(false));
  }, []);

  // Depends on the token and not on the session, so that storing the fetched user doesn't start
  // another fetch.
  useEffect(() => {
    if (!token) return;
    service.auth.getCurrentUser({ token }).then(
      (user) => setSession(whileHolding(token, (held) => ({ ...held, user }))),
      () => {
        cleanupLegacyAuthStorage();
        setSession(whileHolding(token, () => null));
      },
    );
  }, [token]);

  /** Also says why: the longest session may end in the middle of a sale. */
  const tellEnd = useCallback(
    (endedToken: string | null, reason: unknown) => {
      cleanupLegacyAuthStorage();
      notify(errorMessage(reason));
      setSession(whileHolding(endedToken, () => null));
    },
    [notify],
  );
  // A locked session reports no activity. Locking runs the cleanup of followActivity, and
  // unlocking starts it afresh because `isLocked` is a dependency.
  useEffect(() => {
    if (!token || isLocked) return;
    return followActivity(token, (error) => {
      // Being refused by the lock keeps the user and only marks the session, so that it can be
      // unlocked. An ended session is removed, with a message. Other errors change nothing here.
      if (isRefusedByLock(error)) setSession(whileHolding(token, lock));
      if (hasSessionEnded(error)) tellEnd(token, error);
    });
  }, [token, isLocked, tellEnd]);
  useUserNews(
    session,
    (user) => setSession(whileHolding(token, (held) => ({ ...held, user }))),
    (reason) => tellEnd(token, reason),
  );

  // The methods close over the session of this render, so the value is rebuilt whenever the
  // session changes. Whoever keeps an old `auth` object acts on the old token.
  const auth = useMemo<Auth>(() => {
    // Shared by both ways of signing in. A successful sign-in also settles that no setup is
    // needed.
    function begin({ token, user }: { token: string; user: SignedInUser }) {
      setSession({ token, user, isLocked: false });
      setSetupRequired(false);
    }
    return {
      token: session?.token ?? null,
      user: session?.user ?? null,
      booting: isSetupRequired === null,
      setupRequired: isSetupRequired ?? false,
      isSessionLocked: session?.isLocked ?? false,
      login: async (payload) => begin(await service.auth.loginWithPassword(payload)),
      loginWithPin: async (payload) => begin(await service.auth.loginWithPin(payload)),
      async completeInitialSetup(payload) {
        await service.auth.completeInitialSetup(payload);
        // Setup signs nobody in. The service is asked again instead of assuming that its setup is
        // complete.
        setSetupRequired(await readSetupStatus());
      },
      async activateInitialDevice(payload) {
        await service.auth.activateInitialDevice(payload);
        setSetupRequired(await readSetupStatus());
      },
      async logout() {
        // The service ends the session first; if it rejects, the lines below don't run and the
        // session stays held here.
        if (session) await service.auth.logout({ token: session.token });
        cleanupLegacyAuthStorage();
        setSession(null);
      },
      async lockSession() {
        if (!session) return;
        await service.auth.lockSession({ token: session.token }).catch((error) => {
          // The session may already have locked itself after its idle time.
          if (!isRefusedByLock(error)) throw error;
        });
        setSession(whileHolding(session.token, lock));
      },
      async unlockSession(secret) {
        if (!session) return;
        const { token } = session;
        try {
          await service.auth.unlockWithPin({ token, pin: secret });
          // The order matters: the service has unlocked by now, so requests that wait for this
          // event, as in askAfterUnlock, can be sent again without meeting the same lock.
          setSession(whileHolding(token, (held) => ({ ...held, isLocked: false })));
          emitWindowEvent(unlockedEvent);
        } catch (error) {
          // A wrong secret is thrown to the caller and leaves the session locked, so another
          // attempt is possible.
          if (!hasSessionEnded(error)) throw error;
          // No secret opens it any more.
          notify(errorMessage(error));
          setSession(whileHolding(token, () => null));
        }
      },
      async refreshUser() {
        if (!session) return null;
        const user = await service.auth.getCurrentUser({ token: session.token });
        setSession(whileHolding(session.token, (held) => ({ ...held, user })));
        return user;
      },
      // Without a session everything is denied. The root flag goes along with the user's
      // permissions, and hasResolvedPermission decides.
      can: (permission) =>
        session !== null && hasResolvedPermission(session.user.permissions, permission, session.user.isRootSuperAdmin),
    };
  }, [session, isSetupRequired, notify]);
  return <AuthContext value={auth}>{children}</AuthContext>;
}

export function useAuth(): Auth {
  const auth = useContext(AuthContext);
  if (!auth) throw new Error("AuthProvider manquant.");
  return auth;
}

/** The session's token, for pages: inside the frame somebody is always signed in. */
export function useToken(): string {
  // A locked session still has its token, so pages that stay mounted under the lock don't throw
  // here.
  const { token } = useAuth();
  if (!token) throw new Error("Session absente.");
  return token;
}

/** Changes the session only if it still has this token, so that a late reply cannot affect the next user. */
function whileHolding(token: string | null, change: (held: Session) => Session | null) {
  // If A's reply arrives after B has signed in, the tokens differ and B's session is returned as
  // the same object, which React treats as no change. Without a session the comparison is
  // undefined against a string or null, which is never equal, so `change` always gets a real
  // session.
  return (session: Session | null) => (session?.token === token ? change(session) : session);
}

const lock = (session: Session): Session => ({ ...session, isLocked: true });

async function readSetupStatus(): Promise<boolean> {
  return (await service.auth.getSetupStatus()).required;
}

/**
 * Reports signs of life for one token and returns the cleanup that its effect needs. Input sends
 * unforced signals; becoming visible again sends a forced one.
 */
function followActivity(token: string, onRefused: (error: unknown) => void): () => void {
  const reports = startActivityReports(() => service.auth.reportActivity({ token }), onRefused);
  const onActivity = () => void reports.signal({ isForced: false });
  const onVisibility = () => document.visibilityState === "visible" && void reports.signal({ isForced: true });
  for (const event of signsOfLife) document.addEventListener(event, onActivity, { passive: true });
  document.addEventListener("visibilitychange", onVisibility);
  return () => {
    reports.stop();
    // Removal matches on event name and function, so both must be the ones that were added;
    // `passive` plays no part in it.
    for (const event of signsOfLife) document.removeEventListener(event, onActivity);
    document.removeEventListener("visibilitychange", onVisibility);
  };
}

const signsOfLife = ["keydown", "pointerdown", "touchstart", "wheel"] as const;

/** Older versions kept the session here; it is never read. */
const legacyAuthStorageKeys = ["orvela-pos-session-token"];

function cleanupLegacyAuthStorage(): void {
  for (const key of legacyAuthStorageKeys) {
    localStorage.removeItem(key);
    sessionStorage.removeItem(key);
  }
}
