/*
 * Puts the text passed as `plainCode` in a modal, under a notice to copy it now. The dialog has no
 * open state of its own: it is open for as long as it is rendered, so the parent has to stop
 * rendering it when `onClose` is called.
 */
import { Copy, KeyRound } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { Button, Modal, Notice } from "../../../shell/kit/index.ts";
import styles from "./codes.module.css";

/** The only time that a code is shown whole. */
export function CodeDialog({ plainCode, onClose }: { plainCode: string; onClose: () => void }) {
  const { t } = useI18n();
  const notify = useToast();
  // Copying doesn't close the dialog, and the toast comes only after the clipboard has accepted
  // the text.
  const copy = () =>
    navigator.clipboard.writeText(plainCode).then(
      () => notify(t("stores.toasts.copied"), "good"),
      // The code stays on the screen and can be copied by hand.
      () => {},
    );
  return (
    <Modal
      open
      title={t("stores.generated.title")}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {t("common.actions.close")}
          </Button>
          <Button icon={Copy} onClick={copy}>
            {t("common.actions.copy")}
          </Button>
        </>
      }
    >
      <Notice tone="warning" icon={KeyRound} title={t("stores.generated.copyNow")}>
        {t("stores.generated.warning")}
      </Notice>
      <code className={styles.plainCode}>{plainCode}</code>
    </Modal>
  );
}
