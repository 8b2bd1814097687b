import { Save } from "lucide-react";
import { type KeyboardEvent, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Field, Modal, Notice } from "../../../shell/kit/index.ts";

interface CurrencyDialogProps {
  current: string;
  next: string;
  onConfirm: () => void;
  onClose: () => void;
}

/** Old sales are not converted, so a word has to be typed before the currency changes. */
export function CurrencyDialog({ current, next, onConfirm, onClose }: CurrencyDialogProps) {
  const { t } = useI18n();
  const [text, setText] = useState("");
  const [wasRefused, setRefused] = useState(false);
  const word = t("settings.currency.confirmWord");
  const isConfirmed = text.trim() === word;

  function confirm() {
    if (!isConfirmed) return setRefused(true);
    onClose();
    onConfirm();
  }

  // The browser sends no form whose submit button is disabled, and Enter has to say what is wrong.
  function confirmOnEnter(event: KeyboardEvent) {
    if (event.key !== "Enter") return;
    event.preventDefault();
    confirm();
  }

  return (
    <Modal
      open
      // Wide and low, so that the warning can be read above the touch keyboard.
      size="lg"
      title={t("settings.currency.title")}
      closeLabel={t("common.actions.cancel")}
      onClose={onClose}
      footer={
        <>
          <Button type="button" variant="secondary" onClick={onClose}>
            {t("common.actions.cancel")}
          </Button>
          <Button type="button" icon={Save} disabled={!isConfirmed} onClick={confirm}>
            {t("settings.currency.confirmAndSave")}
          </Button>
        </>
      }
    >
      <Notice tone="warning" slim title={t("settings.currency.sensitive")}>
        {t("settings.currency.warning")}
      </Notice>
      <div className="halves">
        <p>{t("settings.currency.summary", { current, next })}</p>
        <Field
          label={t("settings.currency.confirmLabel", { word })}
          keyboard="code"
          autoFocus
          value={text}
          error={wasRefused && t("settings.currency.confirmError", { word })}
          onKeyDown={confirmOnEnter}
          onValue={(typed) => {
            setText(typed);
            setRefused(false);
          }}
        />
      </div>
    </Modal>
  );
}
