/*
 * Puts a yes or no decision into a small modal with a cancel button, a confirm button and a line
 * for an error. It holds no state: the caller decides through `open`, `busy` and `error` what
 * shows, and learns the answer from the two callbacks.
 */
import type { ReactNode } from "react";
import { useI18n } from "../../contexts/i18n.tsx";
import { Button, type ButtonProps } from "../actions/button.tsx";
import type { Icon } from "../icon.ts";
import { ErrorLine } from "../messages/notice.tsx";
import { Modal } from "./modal.tsx";

export interface ConfirmDialogProps {
  open: boolean;
  /** Names the act, such as "Désactiver le produit". */
  title: string;
  /** Its name for screen readers, where the title is a question. */
  "aria-label"?: string;
  icon?: Icon;
  /** What follows from it. */
  children?: ReactNode;
  /** Says what happens; the title when absent. */
  confirmLabel?: string;
  cancelLabel?: string;
  closeLabel?: string;
  tone?: Extract<ButtonProps["variant"], "primary" | "warning" | "danger" | "success">;
  /**
   * Set while the confirmed work runs: both buttons are disabled and the confirm button shows a
   * spinner.
   */
  busy?: boolean;
  error?: ReactNode;
  onConfirm: () => void;
  /**
   * Serves the cancel button and the modal's `onClose` alike.
   */
  onCancel: () => void;
}

export function ConfirmDialog({
  open,
  title,
  "aria-label": name,
  icon,
  children,
  confirmLabel = title,
  cancelLabel,
  closeLabel,
  tone = "primary",
  busy = false,
  error,
  onConfirm,
  onCancel,
}: ConfirmDialogProps) {
  const { t } = useI18n();
  // With "danger" the focus starts on cancel, so a hasty Enter loses nothing; other tones,
  // "warning" included, start on confirm.
  const isLoss = tone === "danger";
  return (
    <Modal
      open={open}
      title={title}
      aria-label={name}
      icon={icon}
      size="sm"
      closeLabel={closeLabel}
      closeDisabled={busy}
      onClose={onCancel}
      footer={
        <>
          <Button type="button" variant="secondary" disabled={busy} autoFocus={isLoss} onClick={onCancel}>
            {cancelLabel ?? t("common.actions.cancel")}
          </Button>
          <Button type="button" variant={tone} loading={busy} autoFocus={!isLoss} onClick={onConfirm}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      {children}
      <ErrorLine>{error}</ErrorLine>
    </Modal>
  );
}
