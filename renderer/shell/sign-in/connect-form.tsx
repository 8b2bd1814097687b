/*
 * Asks for the three texts that activate this device and sends them through the auth context. The
 * values live in the parent, which gets a whole new Connection for every change, so this form can
 * unmount without losing them. Submitting goes through sending, which supplies the busy state and
 * the error line. Only after a success is the activation code emptied.
 */
import { Cloud, Lock, UserRound } from "lucide-react";
import { type DeviceActivation, useAuth } from "../contexts/auth.tsx";
import { useI18n } from "../contexts/i18n.tsx";
import { Button, ErrorLine, Field, submitOnly } from "../kit/index.ts";
import type { Sending } from "./use-sending.ts";

export type Connection = DeviceActivation;
export const emptyConnection: Connection = { apiUrl: "", activationCode: "", deviceName: "" };

interface ConnectFormProps {
  connection: Connection;
  onConnection: (connection: Connection) => void;
  sending: Sending;
  onBack: () => void;
}

/** Makes this computer one more till of a shop that exists. */
export function ConnectForm({ connection, onConnection, sending, onBack }: ConnectFormProps) {
  const { t } = useI18n();
  const { activateInitialDevice } = useAuth();
  // Spaces alone count as empty and keep the submit button disabled. The trim serves this check
  // only: the texts are sent as they were typed.
  const isComplete = Object.values(connection).every((text) => text.trim() !== "");

  async function connect() {
    const isConnected = await sending.send(() => activateInitialDevice(connection));
    // After a failure everything stays for another try. After a success the code goes, while the
    // address and the device name remain in the parent's state.
    if (isConnected) onConnection({ ...connection, activationCode: "" });
  }

  // Props that the three fields share. The computed key replaces one text and the spread keeps the
  // other two.
  const field = (name: keyof Connection) => ({
    size: "lg" as const,
    keyboard: "text" as const,
    value: connection[name],
    onValue: (text: string) => onConnection({ ...connection, [name]: text }),
  });
  return (
    <form onSubmit={submitOnly(connect)}>
      <div>
        <h2>{t("auth.connectTitle")}</h2>
        <p className="soft">{t("auth.connectDescription")}</p>
      </div>
      <Field
        label={t("auth.cloudApiUrl")}
        icon={Cloud}
        {...field("apiUrl")}
        data-codes="replace"
        placeholder="https://pos.example.com"
        autoComplete="off"
        autoFocus
      />
      <Field
        label={t("auth.activationCode")}
        icon={Lock}
        {...field("activationCode")}
        data-codes="replace"
        pattern=".{8,}"
        autoComplete="one-time-code"
      />
      <Field
        label={t("auth.deviceName")}
        icon={UserRound}
        {...field("deviceName")}
        pattern=".{2,}"
        placeholder={t("auth.deviceNamePlaceholder")}
        autoComplete="off"
      />
      <Button size="xl" fullWidth loading={sending.isBusy} disabled={!isComplete}>
        {t("auth.activateAndSync")}
      </Button>
      <ErrorLine>{sending.error}</ErrorLine>
      <Button type="button" variant="ghost" fullWidth disabled={sending.isBusy} onClick={onBack}>
        {t("common.actions.back")}
      </Button>
    </form>
  );
}
