/*
 * Signs a person in with a username and either a PIN or a password. The parent holds both secrets
 * and the chosen way, and changes reach it as partial updates merged into its latest state.
 * Submitting picks the login call that fits the way and runs it through sending. After a refusal
 * the secret is emptied and gets the focus, ready for the next try.
 */
import { Lock, UserRound } from "lucide-react";
import { type Dispatch, type SetStateAction, useRef } from "react";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { Button, ErrorLine, Field, Segmented, submitOnly } from "../kit/index.ts";
import { refusalWithAdvice } from "./advice.ts";
import type { Sending } from "./use-sending.ts";

export interface Credentials {
  /**
   * Also the name of the field that holds the secret in use: credentials[way] relies on the two
   * words being keys of this type.
   */
  way: "pin" | "password";
  username: string;
  pin: string;
  password: string;
}

export const emptyCredentials: Credentials = { way: "pin", username: "", pin: "", password: "" };

interface SignInFormProps {
  credentials: Credentials;
  /**
   * A state setter rather than a plain callback, because the updates here are functions of the
   * previous credentials.
   */
  onCredentials: Dispatch<SetStateAction<Credentials>>;
  sending: Sending;
}

export function SignInForm({ credentials, onCredentials, sending }: SignInFormProps) {
  const { t } = useI18n();
  const { login, loginWithPin } = useAuth();
  const { way, username, pin, password } = credentials;
  const isPin = way === "pin";
  const secretField = useRef<HTMLInputElement>(null);
  // Merging into the old state matters after the await in signIn: whatever was typed in the
  // meantime stays, and only the named fields change.
  const type = (typed: Partial<Credentials>) => onCredentials((old) => ({ ...old, ...typed }));

  async function signIn() {
    // An impatient second press must not replace the reason why the first one failed.
    if (sending.error && credentials[way] === "") return secretField.current?.focus();
    // The refusal is reworded inside the callback, before send sees it, so the error line shows
    // the text with the advice.
    const isSignedIn = await sending.send(() =>
      (isPin ? loginWithPin({ username, pin }) : login({ username, password })).catch(refusalWithAdvice(t)),
    );
    // On success the secret is not emptied here.
    if (isSignedIn) return;
    // A right secret can be refused too, and the eye would show it to whoever comes next.
    type({ [way]: "" });
    secretField.current?.focus();
  }

  // The key makes React build the form anew when the way changes. The username gets the focus
  // again, and the secret's input element is not reused for the other secret.
  return (
    <>
      <Segmented
        label={t("auth.loginModeAria")}
        choices={[
          { value: "pin", label: t("auth.quickPinTab") },
          { value: "password", label: t("auth.passwordTab") },
        ]}
        value={way}
        onValue={(way) => type({ way })}
      />
      <form key={way} onSubmit={submitOnly(signIn)}>
        <Field
          label={t("auth.username")}
          icon={UserRound}
          size="lg"
          data-codes="replace"
          value={username}
          onValue={(username) => type({ username })}
          autoFocus
        />
        <Field
          ref={secretField}
          label={isPin ? "PIN" : t("auth.password")}
          type="password"
          icon={Lock}
          size="lg"
          value={credentials[way]}
          onValue={(secret) => type({ [way]: secret })}
          data-touch-submit-on-close="true"
          {...(isPin && { className: "pin", keyboard: "numeric", inputMode: "numeric" })}
        />
        <Button size="xl" fullWidth loading={sending.isBusy}>
          {t(isPin ? "auth.pinSignIn" : "auth.signIn")}
        </Button>
        {/* Under the button: it stays where it is, and no other one takes its place when it is pressed again. */}
        <ErrorLine>{sending.error}</ErrorLine>
      </form>
    </>
  );
}
