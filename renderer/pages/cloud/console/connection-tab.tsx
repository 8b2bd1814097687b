/*
 * Edits the address, device code, identity and schedule of the cloud connection, and shows the
 * result of the last connection test. The values are not held here: they come from `connection`
 * and changes go back through its `setForm`, so they are still there after a visit to another tab.
 * Two separate rights decide which fields are open, one for the connection and one for the
 * schedule. Submitting asks for the "configuration" part to be saved, not the modules.
 */
import { KeyRound, Save } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { textFields } from "../../../shell/form-fields.ts";
import { dateTime } from "../../../shell/format.ts";
import {
  Button,
  Card,
  ChoiceField,
  Disclosure,
  Field,
  Notice,
  QuantityField,
  Section,
  submitOnly,
} from "../../../shell/kit/index.ts";
import type { ConnectionTest } from "../records.ts";
import { syncMessage } from "../sync-message.ts";
import styles from "./console.module.css";
import type { Connection } from "./use-connection.ts";

/**
 * Form fields whose names also end the translation keys of their labels, as in
 * `apiCloud.config.storeId`.
 */
const identityFields = ["organizationId", "storeId", "deviceId"] as const;

export function ConnectionTab({ connection }: { connection: Connection }) {
  const { t } = useI18n();
  const { form, setForm, isLoaded, lastTest } = connection;
  // What is typed before the settings have arrived would be replaced by them.
  const may = { connect: isLoaded && connection.may.connect, schedule: isLoaded && connection.may.schedule };
  // Gives the props that tie an input to one field of the form, its error included.
  const text = textFields(connection);
  // Shows a boolean of the form as a choice between two words: true reads as "active", and picking
  // "inactive" writes false.
  const activeOrNot = (name: "enabled" | "autoSyncEnabled") => ({
    name,
    values: ["active", "inactive"] as const,
    labelOf: (value: "active" | "inactive") => t(`common.status.${value}`),
    value: form[name] ? ("active" as const) : ("inactive" as const),
    // Starts from the latest form and not from the one of this render, so two quick changes don't
    // undo each other.
    onValue: (value: string) => setForm((now) => ({ ...now, [name]: value === "active" })),
  });
  // Kept in a variable because its error also decides whether the field is open. With automatic
  // sync off the interval is locked, but the save still checks it. A value of 75, above the limit
  // of 60, would then block the save in a field that nobody could correct, so an error keeps it
  // open.
  const interval = text("autoSyncIntervalMinutes");

  return (
    <Card
      as="form"
      flush
      heading={t("apiCloud.config.title")}
      onSubmit={submitOnly(() => connection.save("configuration"))}
    >
      <Section>
        <div className={styles.connection}>
          <ChoiceField
            label={t("apiCloud.config.enable")}
            hint={t("apiCloud.config.enableDescription")}
            disabled={!may.connect}
            {...activeOrNot("enabled")}
          />
          <Field
            label={t("apiCloud.config.apiUrl")}
            placeholder="https://cloud.example.com"
            maxLength={500}
            disabled={!may.connect}
            data-codes="replace"
            {...text("apiUrl")}
          />
          <Field
            label={t("apiCloud.config.deviceCode")}
            hint={t("apiCloud.config.deviceCodeHelp")}
            placeholder={connection.hasDeviceToken ? t("apiCloud.config.deviceCodePlaceholder") : undefined}
            maxLength={1024}
            spellCheck={false}
            disabled={!may.connect}
            data-codes="replace"
            {...text("activationCode")}
          />
        </div>
        <Disclosure title={t("apiCloud.workspace.identity")}>
          <p className="small soft">{t("apiCloud.workspace.identityHelp")}</p>
          <div className="form-grid three">
            {identityFields.map((name) => (
              <Field
                key={name}
                label={t(`apiCloud.config.${name}`)}
                maxLength={120}
                disabled={!may.connect}
                {...text(name)}
              />
            ))}
          </div>
        </Disclosure>
      </Section>
      <Section>
        <div className="form-grid two">
          <ChoiceField
            label={t("apiCloud.config.autoSync")}
            hint={t("apiCloud.config.autoSyncDescription")}
            disabled={!may.schedule}
            {...activeOrNot("autoSyncEnabled")}
          />
          <QuantityField
            label={t("apiCloud.config.interval")}
            unit="min"
            disabled={!may.schedule || !(form.autoSyncEnabled || interval.error)}
            {...interval}
          />
        </div>
      </Section>
      <Section as="footer">
        {lastTest && <TestResult test={lastTest} isConnected={connection.hasDeviceToken} />}
        <div className="row">
          <Button type="button" variant="secondary" icon={KeyRound} {...connection.rotation}>
            {t("apiCloud.actions.rotateToken")}
          </Button>
          <Button className="push" icon={Save} loading={connection.isSaving} disabled={!may.connect && !may.schedule}>
            {t("common.actions.save")}
          </Button>
        </div>
      </Section>
    </Card>
  );
}

/**
 * The keys are also translation keys under `apiCloud.config`, so a new verdict needs a text as
 * well as a tone.
 */
const verdictTones = { connectionValid: "success", connectionInvalid: "warning", addressAnswers: "info" } as const;

/** The test can't try a code: only a till that is connected learns from it whether the connection works. */
function TestResult({ test, isConnected }: { test: ConnectionTest; isConnected: boolean }) {
  const { t } = useI18n();
  // A failed test is invalid whether or not the till is connected. A successful one counts as a
  // valid connection only with a device token; without it, the test shows no more than that the
  // address answers.
  const verdict = !test.success ? "connectionInvalid" : isConnected ? "connectionValid" : "addressAnswers";
  const status = `HTTP ${test.statusCode ?? "-"}`;
  // Empty parts are dropped before joining, so a test of an address alone may begin "HTTP 200 · 84
  // ms". For `r2Configured`, null adds nothing, while false still adds the text that it is
  // missing.
  const findings = [
    verdict === "addressAnswers" ? status : `${syncMessage(test.message)} ${status}`,
    `${test.latencyMs} ms`,
    dateTime(test.checkedAt),
    test.remoteVersion && `${t("apiCloud.config.version")} ${test.remoteVersion}`,
    test.r2Configured !== null && t(test.r2Configured ? "apiCloud.config.r2Configured" : "apiCloud.config.r2Missing"),
  ];
  return (
    <Notice slim tone={verdictTones[verdict]} title={t(`apiCloud.config.${verdict}`)}>
      {findings.filter(Boolean).join(" · ")}
    </Notice>
  );
}
