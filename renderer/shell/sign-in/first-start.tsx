/*
 * Leads through the start of a till that has not been set up: a choice first, then one of two
 * forms. The view state picks what is rendered, and the drafts of both forms are kept beside it.
 * All three views use the sending object of the parent, so an error has to be cleared on the way
 * back. The way out after a creation is onCreated, which goes straight to the parent.
 */
import { Cloud, Shield } from "lucide-react";
import { useState } from "react";
import { languageOptions } from "../../../shared/translations/index.ts";
import { useI18n } from "../contexts/i18n.tsx";
import { Button, ErrorLine, Segmented } from "../kit/index.ts";
import { ConnectForm, type Connection, emptyConnection } from "./connect-form.tsx";
import { type Administrator, CreateForm, emptyAdministrator } from "./create-form.tsx";
import type { Sending } from "./use-sending.ts";

interface FirstStartProps {
  sending: Sending;
  /** A new administrator may sign in now. */
  onCreated: (username: string) => void;
}

/** A new till either becomes a new shop or joins one that exists. */
export function FirstStart({ sending, onCreated }: FirstStartProps) {
  const { t, language, setLanguage } = useI18n();
  const [view, setView] = useState<"choice" | "create" | "connect">("choice");
  // Kept here, so that a look back at the choice loses nothing.
  const [administrator, setAdministrator] = useState<Administrator>(emptyAdministrator);
  // A separate draft for each form: going from one to the other through the choice mixes nothing.
  const [connection, setConnection] = useState<Connection>(emptyConnection);

  // The choice has an error line for the same sending. Without the clearing, the failure of the
  // form just left would show there.
  function goBack() {
    sending.clearError();
    setView("choice");
  }

  // Only one form is mounted at a time. Each gets its draft and the setter for it, so it holds no
  // typed text itself.
  if (view === "create") {
    return (
      <CreateForm
        administrator={administrator}
        onAdministrator={setAdministrator}
        sending={sending}
        onCreated={onCreated}
        onBack={goBack}
      />
    );
  }
  if (view === "connect") {
    return <ConnectForm connection={connection} onConnection={setConnection} sending={sending} onBack={goBack} />;
  }
  // The language can be changed only in this view, before a form is opened.
  return (
    <>
      <Segmented
        label={t("settings.general.languageField")}
        choices={languageOptions.map(({ code, label }) => ({ value: code, label }))}
        value={language}
        onValue={setLanguage}
      />
      <div>
        <h2>{t("auth.firstStartTitle")}</h2>
        <p className="soft">{t("auth.firstStartDescription")}</p>
      </div>
      <ErrorLine>{sending.error}</ErrorLine>
      <Button type="button" size="lg" icon={Shield} fullWidth onClick={() => setView("create")}>
        {t("auth.createNewStore")}
      </Button>
      <Button type="button" variant="secondary" size="lg" icon={Cloud} fullWidth onClick={() => setView("connect")}>
        {t("auth.connectExistingStore")}
      </Button>
    </>
  );
}
