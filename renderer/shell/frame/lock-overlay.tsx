/*
 * Draws a modal dialog over the shell with one secret field, an unlock button and a button to
 * change the user. Both buttons go through the same attempt function, which sends the request and,
 * when it is refused, empties the field and gives it the focus again. The busy state and the error
 * text come from the one useSending call, so the two actions share them. Nothing in here removes
 * the overlay after a success: that is up to whoever renders it.
 */
import { Lock } from "lucide-react";
import { useRef, useState } from "react";
import { Brand } from "../brand.tsx";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { useToast } from "../contexts/toast.tsx";
import { useDialogFocus } from "../hooks/use-dialog-focus.ts";
import { useWindowEvent } from "../hooks/use-window-event.ts";
import { Button, classNames, ErrorLine, Input, Segmented, submitOnly, useLayer } from "../kit/index.ts";
import { refusalWithAdvice } from "../sign-in/advice.ts";
import { useSending } from "../sign-in/use-sending.ts";
import { AuthTouchLayout } from "../touch-keyboard/auth-touch-layout.tsx";
import styles from "./frame.module.css";

/** Covers everything until the same person, or another one, has identified themselves. */
export function LockOverlay() {
  const { t } = useI18n();
  const { user, unlockSession, logout } = useAuth();
  const { keyboardPreferences } = useRuntimeSettings();
  const notify = useToast();
  const [secret, setSecret] = useState("");
  // Picks only the layout of the touch keyboard. PIN and password share one field and one request,
  // so the choice never reaches unlockSession.
  const [keyboard, setKeyboard] = useState<"integer" | "password">("integer");
  const { send, isBusy, error } = useSending();
  const overlay = useRef<HTMLDivElement>(null);
  const secretField = useRef<HTMLInputElement>(null);
  const keepTabInside = useDialogFocus(overlay);
  // The empty callback means that whatever this layer is asked to do, the lock doesn't give way.
  useLayer("lock", true, () => {});
  // The page that keeps the window open asks behind the lock, where nobody sees it.
  useWindowEvent("beforeunload", (event) => event.defaultPrevented && notify(t("common.status.unsavedChanges")));

  // Takes a function and not a promise, so that the request starts under the control of send. A
  // true result from send ends the matter; anything else leads to the clearing below.
  async function attempt(request: () => Promise<void>) {
    if (await send(request)) return;
    // A right secret can be refused too, and the eye would show it to whoever comes next.
    setSecret("");
    // The press on a button may have taken the focus away, and the next try should be typed
    // without another tap.
    secretField.current?.focus();
  }

  // The rejection passes through the handler from refusalWithAdvice before send sees it, so that
  // handler shapes the error shown under the button. An empty field sends nothing.
  function unlock() {
    if (secret !== "") void attempt(() => unlockSession(secret).catch(refusalWithAdvice(t, true)));
  }

  return (
    <div
      ref={overlay}
      role="dialog"
      aria-modal="true"
      aria-label={t("nav.shell.lockedTitle")}
      tabIndex={-1}
      className={classNames("backdrop till pos-lock-overlay", styles.lock)}
      onKeyDown={keepTabInside}
    >
      <AuthTouchLayout size="small" preferences={keyboardPreferences}>
        <form className="card spacious" onSubmit={submitOnly(unlock)}>
          <Brand large icon={Lock}>
            <span className="eyebrow">{t("nav.shell.lockedTitle")}</span>
            <h1>{t("nav.shell.lockedSubtitle")}</h1>
          </Brand>
          <p className="soft">{t("nav.shell.lockedDescription", { user: user?.fullName || t("sales.user") })}</p>
          {keyboardPreferences?.touchKeyboardEnabled && (
            <Segmented
              label={t("auth.loginModeAria")}
              choices={[
                { value: "integer", label: t("auth.quickPinTab") },
                { value: "password", label: t("auth.passwordTab") },
              ]}
              value={keyboard}
              onValue={(chosen) => {
                setKeyboard(chosen);
                // Choosing a layout moves the focus to the choice itself, while the keyboard has
                // to type into the field. What has been typed so far stays.
                secretField.current?.focus();
              }}
            />
          )}
          <Input
            ref={secretField}
            type="password"
            size="lg"
            icon={Lock}
            value={secret}
            onValue={setSecret}
            placeholder={t("nav.shell.pinOrPassword")}
            aria-label={t("nav.shell.pinOrPassword")}
            keyboard={keyboard}
            data-touch-submit-on-close="true"
            autoFocus
          />
          <Button size="xl" fullWidth loading={isBusy} disabled={secret === ""}>
            {t(isBusy ? "nav.shell.unlocking" : "nav.shell.unlock")}
          </Button>
          <ErrorLine>{error}</ErrorLine>
          <Button type="button" variant="secondary" fullWidth disabled={isBusy} onClick={() => attempt(logout)}>
            {t("nav.shell.changeUser")}
          </Button>
        </form>
      </AuthTouchLayout>
    </div>
  );
}
