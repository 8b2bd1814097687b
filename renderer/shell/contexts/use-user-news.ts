import { useRef } from "react";
import { flushSync } from "react-dom";
import { hasSessionEnded } from "../errors.ts";
import { useNews } from "../hooks/use-news.ts";
import { isSameValue } from "../same-value.ts";
import { type ReplyOf, service } from "../service.ts";
import { hasUnsavedWork, unsavedWorkEnds } from "../unsaved-work.ts";
import { emitWindowEvent, newsEvent, readAgainEvent } from "../window-events.ts";
import { useI18n } from "./i18n.tsx";
import { useToast } from "./toast.tsx";

type SignedInUser = ReplyOf<"auth:getCurrentUser">;

interface HeldSession {
  token: string;
  user: SignedInUser;
}

/**
 * Follows what other tills change about the signed-in user and their role, and only then tells the pages to read again:
 * they ask for no more than the user may see. A lost permission waits as long as something is typed, which would go with
 * its page.
 */
export function useUserNews(
  session: HeldSession | null,
  onChange: (user: SignedInUser) => void,
  onEnded: (reason: unknown) => void,
): void {
  const { t } = useI18n();
  const notify = useToast();
  const isWaiting = useRef(false);

  async function read({ token }: HeldSession) {
    try {
      return await service.auth.getCurrentUser({ token });
    } catch (error) {
      if (hasSessionEnded(error)) onEnded(error);
      return null;
    }
  }

  function follow(before: SignedInUser, now: SignedInUser) {
    if (isSameValue(before, now)) return;
    const losesPermissions = before.permissions.some((key) => !now.permissions.includes(key));
    if (losesPermissions && hasUnsavedWork()) return void waitForWork();
    if (losesPermissions) notify(t("common.messages.permissionsChanged"));
    // The pages must know it before they read again.
    flushSync(() => onChange(now));
  }

  async function waitForWork() {
    if (isWaiting.current) return;
    isWaiting.current = true;
    const workEnds = unsavedWorkEnds();
    notify(t("common.messages.permissionsChangedWhileTyping"), "bad", workEnds);
    await workEnds;
    isWaiting.current = false;
    emitWindowEvent(newsEvent);
  }

  useNews(
    () => ({
      ask: async () => session && read(session),
      show(user) {
        if (session && user) follow(session.user, user);
        emitWindowEvent(readAgainEvent);
        return true;
      },
    }),
    { event: newsEvent },
  );
}
