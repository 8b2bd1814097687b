import { type ReactNode, useId, useState } from "react";
import { withoutAccents } from "../../../../shared/searchable.ts";
import { useI18n } from "../../contexts/i18n.tsx";
import { Button } from "../actions/button.tsx";
import { CancelButton } from "../actions/common-buttons.tsx";
import { Field } from "../fields/field.tsx";
import { Modal } from "./modal.tsx";

interface TypedConfirmationProps {
  open: boolean;
  /** What will happen. */
  message: string;
  /** What has to be typed, exactly but for its accents. */
  expected: string;
  /** Label of the field. */
  label: string;
  busy?: boolean;
  error?: ReactNode;
  danger?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

/** For acts that nobody should do by habit: the name has to be typed. */
export function TypedConfirmation({ open, ...rest }: TypedConfirmationProps) {
  return open ? <OpenTypedConfirmation {...rest} /> : null;
}

function OpenTypedConfirmation({
  message,
  expected,
  label,
  busy = false,
  error,
  danger = false,
  onConfirm,
  onCancel,
}: Omit<TypedConfirmationProps, "open">) {
  const { t } = useI18n();
  const promptId = useId();
  const [text, setText] = useState("");
  // The touch keyboard has no accents, but "Caissière" must be confirmed there too.
  const isConfirmed = expected !== "" && withoutAccents(text) === withoutAccents(expected) && !busy;
  return (
    <Modal
      open
      title={t("common.actions.confirm")}
      size="sm"
      closeDisabled={busy}
      onClose={onCancel}
      onSubmit={() => isConfirmed && onConfirm()}
      footer={
        <>
          <CancelButton disabled={busy} onClick={onCancel} />
          <Button variant={danger ? "danger" : "primary"} loading={busy} disabled={!isConfirmed}>
            {t("common.actions.confirm")}
          </Button>
        </>
      }
    >
      <p id={promptId} className="lines-kept">
        {t("users.confirmPrompt", { message, expected })}
      </p>
      <Field
        label={label}
        value={text}
        onValue={setText}
        error={error}
        aria-describedby={promptId}
        autoComplete="off"
        autoFocus
        disabled={busy}
      />
    </Modal>
  );
}
