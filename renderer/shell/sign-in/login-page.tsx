import { GraduationCap, Store } from "lucide-react";
import { useState } from "react";
import { useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { useRuntimeMode } from "../contexts/runtime-mode.tsx";
import { useRuntimeSettings } from "../contexts/runtime-settings.tsx";
import { Button, classNames, ErrorLine } from "../kit/index.ts";
import { AuthTouchLayout } from "../touch-keyboard/auth-touch-layout.tsx";
import { Brand } from "./brand.tsx";
import { FirstStart } from "./first-start.tsx";
import { type Credentials, emptyCredentials, SignInForm } from "./sign-in-form.tsx";
import { TrainingAccounts } from "./training-accounts.tsx";
import { useSending } from "./use-sending.ts";

/** Everything that can be done before anybody is signed in. */
export function LoginPage() {
  const { setupRequired } = useAuth();
  const { keyboardPreferences } = useRuntimeSettings();
  const { isTraining } = useRuntimeMode();
  const sending = useSending();
  const [credentials, setCredentials] = useState<Credentials>(emptyCredentials);

  return (
    <div className="till sign-in-page">
      <AuthTouchLayout preferences={keyboardPreferences}>
        <main className={classNames("card spacious", setupRequired && "first-start")}>
          <Brand isTraining={isTraining} />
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
                setCredentials((typed) => ({ ...typed, ...account, way: "pin" }));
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

/** Switches between the production and the training profile. */
function ProfileSwitch() {
  const { t } = useI18n();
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
