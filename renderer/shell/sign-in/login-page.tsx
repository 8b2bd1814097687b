/*
 * Puts together the card shown before sign-in: the brand, then either the first start or the
 * sign-in form, and the switch between profiles at the bottom. The page owns the credentials and
 * the one sending object, and hands both down. That lets a created username or a chosen training
 * account fill the sign-in form, although the components don't know each other.
 */
import { GraduationCap, Store } from "lucide-react";
import { useState } from "react";
import type { Language } from "../../../shared/translations/index.ts";
import { Brand } from "../brand.tsx";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeMode } from "../contexts/runtime-mode.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { Button, classNames, ErrorLine } from "../kit/index.ts";
import { AuthTouchLayout } from "../touch-keyboard/auth-touch-layout.tsx";
import { FirstStart } from "./first-start.tsx";
import styles from "./sign-in.module.css";
import { type Credentials, emptyCredentials, SignInForm } from "./sign-in-form.tsx";
import { TrainingAccounts } from "./training-accounts.tsx";
import { useSending } from "./use-sending.ts";

/** Everything that can be done before anybody is signed in. */
export function LoginPage() {
  // Decides which of the two bodies the card has, and keeps the training accounts away until the
  // setup is done.
  const { setupRequired } = useAuth();
  const { keyboardPreferences } = useRuntimeSettings();
  const { isTraining } = useRuntimeMode();
  // One object for whichever form is shown, so its busy state and error line survive a change of
  // form.
  const sending = useSending();
  // Held above both bodies: the username set by FirstStart is still here when SignInForm takes its
  // place.
  const [credentials, setCredentials] = useState<Credentials>(emptyCredentials);

  // The first start and the training accounts need more room than the plain sign-in form, hence
  // the large size for them. In the other case the layout gets no size.
  return (
    <div className={classNames("till", styles.window)}>
      <AuthTouchLayout size={setupRequired || isTraining ? "large" : undefined} preferences={keyboardPreferences}>
        <main className="card spacious">
          <ProfileBrand isTraining={isTraining} />
          {setupRequired ? (
            <FirstStart
              sending={sending}
              onCreated={(username) => setCredentials((typed) => ({ ...typed, username }))}
            />
          ) : (
            <SignInForm credentials={credentials} onCredentials={setCredentials} sending={sending} />
          )}
          {isTraining && !setupRequired && (
            <TrainingAccounts
              onChoose={(account) => {
                // The way is set to "pin" because a training account brings a username and a PIN.
                // Someone on the password tab is moved over. This fills the form and does not
                // submit it.
                setCredentials((typed) => ({ ...typed, ...account, way: "pin" }));
                // An error left from an earlier try would not concern the account just chosen.
                sending.clearError();
              }}
            />
          )}
          <ProfileSwitch />
        </main>
      </AuthTouchLayout>
    </div>
  );
}

/**
 * Production has a line of its own per language here, while training takes its line from the
 * translations.
 */
const subtitles: Readonly<Record<Language, string>> = {
  fr: "La caisse de votre magasin",
  en: "Your shop’s till",
  pt: "A caixa da sua loja",
};

/** Shows at a glance whether this is the production or the training profile. */
function ProfileBrand({ isTraining }: { isTraining: boolean }) {
  const { t, language } = useI18n();
  // Outside training this is false, which React renders as nothing.
  const badge = isTraining && <span className="badge training push">{t("training.login.badge")}</span>;
  return (
    <Brand large icon={isTraining ? GraduationCap : Store} badge={badge}>
      <h1>{t(isTraining ? "training.login.storeName" : "common.appName")}</h1>
      <span className="soft">{isTraining ? t("training.login.subtitle") : subtitles[language]}</span>
    </Brand>
  );
}

/** Switches between the production and the training profile. */
function ProfileSwitch() {
  const { t } = useI18n();
  // The mode context has its own busy flag and error, apart from the sending of the forms, so a
  // failed switch shows under this button and not in the form.
  const { isTraining, switching, error, switchMode } = useRuntimeMode();
  return (
    <>
      <Button
        type="button"
        variant={isTraining ? "ghost" : "secondary"}
        icon={isTraining ? Store : GraduationCap}
        fullWidth
        loading={switching}
        // The failure shows below.
        onClick={() => switchMode(isTraining ? "production" : "training").catch(() => {})}
      >
        {t(isTraining ? "training.actions.exit" : "training.login.enter")}
      </Button>
      <ErrorLine>{error}</ErrorLine>
    </>
  );
}
