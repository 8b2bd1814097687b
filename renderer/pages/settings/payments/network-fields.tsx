/*
 * Draws the editable fields of one network without keeping a copy of their values. Each edit goes
 * up through onChange as a partial change, and the new value comes back in the network prop.
 * Picked image files take another way: they go to imports.start, and the result reaches the owner
 * of the imports instead of these fields. Name and icon are offered for networks that are not
 * built in, while phone, number and QR code are there for both kinds.
 */
import { ImageIcon, QrCode, Trash2 } from "lucide-react";
import { type ChangeEvent, type ReactNode, useRef } from "react";
import {
  isBuiltInMobileMoneyProviderId,
  merchantNumberMaxLength,
  merchantPhoneMaxLength,
  mobileMoneyNameMaxLength,
  mobileMoneyQrCodeMimeTypes,
} from "../../../../shared/settings/mobile-money-config.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import type { Failure } from "../../../shell/hooks/use-failure.ts";
import { Button, Field, FieldLabel, type Icon } from "../../../shell/kit/index.ts";
import type { Network, NetworkChange } from "./networks.ts";
import styles from "./payments.module.css";
import type { useImageImports } from "./use-image-imports.ts";

interface NetworkFieldsProps {
  network: Network;
  displayName: string;
  /**
   * The two halves of a network lock separately: isProviderLocked covers name and icon,
   * isAccountLocked covers phone, number and QR code.
   */
  locks: { isProviderLocked: boolean; isAccountLocked: boolean };
  errorOf: Failure["errorOf"];
  imports: ReturnType<typeof useImageImports>;
  onChange: (change: NetworkChange) => void;
}

/**
 * The phone is marked as required only while the provider is enabled, which matches the check in
 * networkProblem. A network without a name gets the focus in its name field, so a newly added one
 * can be typed into at once.
 */
export function NetworkFields({ network, displayName, locks, errorOf, imports, onChange }: NetworkFieldsProps) {
  const { t } = useI18n();
  const { provider, account } = network;
  // Puts the provider id before the field name, because several rows can be open at the same time
  // and each needs its own errors. For the id "m-pesa", the phone field becomes
  // "m-pesa-merchantPhone", both as its name and as the key for errorOf.
  const errorField = (name: string) => ({
    name: `${provider.id}-${name}`,
    error: errorOf(`${provider.id}-${name}`),
  });

  // The import is cancelled before the code is cleared, so that a file still being read cannot
  // bring a QR code back after the removal.
  function removeQrCode() {
    imports.cancel("qr");
    onChange({ account: { qrCodeDataUrl: null } });
  }

  return (
    <div className="form-grid two">
      {!isBuiltInMobileMoneyProviderId(provider.id) && (
        <>
          <Field
            {...errorField("name")}
            label={t("settings.pos.mobileMoney.networkName")}
            required
            autoFocus={provider.name === ""}
            maxLength={mobileMoneyNameMaxLength}
            value={provider.name}
            disabled={locks.isProviderLocked}
            onValue={(name) => onChange({ provider: { name } })}
          />
          <div className="field">
            <FieldLabel label={t("settings.pos.mobileMoney.networkIcon")} required />
            <PickButton
              icon={ImageIcon}
              disabled={locks.isProviderLocked}
              onFile={(file) => imports.start("icon", file)}
            >
              {t(provider.iconDataUrl ? "settings.pos.mobileMoney.iconReplace" : "settings.pos.mobileMoney.iconChoose")}
            </PickButton>
            <small>{t("settings.pos.mobileMoney.iconHint")}</small>
          </div>
        </>
      )}
      <Field
        {...errorField("merchantPhone")}
        label={t("settings.pos.mobileMoney.merchantPhone")}
        type="tel"
        required={provider.enabled}
        maxLength={merchantPhoneMaxLength}
        value={account.merchantPhone}
        disabled={locks.isAccountLocked}
        onValue={(merchantPhone) => onChange({ account: { merchantPhone } })}
      />
      <Field
        {...errorField("merchantNumber")}
        label={t("settings.pos.mobileMoney.merchantNumber")}
        keyboard="code"
        maxLength={merchantNumberMaxLength}
        value={account.merchantNumber}
        disabled={locks.isAccountLocked}
        onValue={(merchantNumber) => onChange({ account: { merchantNumber } })}
      />
      <div className="field wide">
        <FieldLabel label={t("settings.pos.mobileMoney.qrCode")} />
        {account.qrCodeDataUrl ? (
          <img
            className={styles.qrCode}
            src={account.qrCodeDataUrl}
            decoding="async"
            alt={t("settings.pos.mobileMoney.qrAlt", { provider: displayName })}
          />
        ) : (
          <small>{t("settings.pos.mobileMoney.qrHint")}</small>
        )}
        <div className="row">
          <PickButton icon={QrCode} disabled={locks.isAccountLocked} onFile={(file) => imports.start("qr", file)}>
            {t(account.qrCodeDataUrl ? "settings.pos.mobileMoney.qrReplace" : "settings.pos.mobileMoney.qrChoose")}
          </PickButton>
          <Button
            type="button"
            variant="ghost"
            icon={Trash2}
            disabled={locks.isAccountLocked || !account.qrCodeDataUrl}
            onClick={removeQrCode}
          >
            {t("settings.pos.mobileMoney.qrRemove")}
          </Button>
        </div>
      </div>
    </div>
  );
}

interface PickButtonProps {
  icon: Icon;
  disabled: boolean;
  /** Gets the file unread, so that one that is too large is never loaded. */
  onFile: (file: File) => void;
  children: ReactNode;
}

/**
 * A button in place of the browser's own file input, which stays hidden and is clicked from code.
 * Only the button needs the disabled state, since the user cannot reach the input. The accept list
 * merely narrows the file dialog, so onFile can still get a file of another type.
 */
function PickButton({ icon, disabled, onFile, children }: PickButtonProps) {
  const input = useRef<HTMLInputElement>(null);

  function pick({ target }: ChangeEvent<HTMLInputElement>) {
    // Read before the input is emptied, because emptying it also clears its list of files.
    const file = target.files?.[0];
    // Emptied, so that the same file can be picked again.
    target.value = "";
    // The list can be empty when the user backs out of the dialog, and then nothing is reported.
    if (file) onFile(file);
  }

  return (
    <div>
      <Button type="button" variant="secondary" icon={icon} disabled={disabled} onClick={() => input.current?.click()}>
        {children}
      </Button>
      <input ref={input} type="file" accept={mobileMoneyQrCodeMimeTypes.join()} hidden onChange={pick} />
    </div>
  );
}
