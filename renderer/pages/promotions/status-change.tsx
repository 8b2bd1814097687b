// Activating, pausing and archiving: a button in the row, then a confirmation.
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useAuth, useToken } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { useToast } from "../../shell/contexts/toast.tsx";
import { dateTime } from "../../shell/format.ts";
import { useAction } from "../../shell/hooks/use-action.ts";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { Button, ConfirmDialog } from "../../shell/kit/index.ts";
import { service } from "../../shell/service.ts";
import { statusKey } from "../../shell/statuses.ts";
import styles from "./promotions.module.css";

/**
 * A change that is asked for but not yet made. The row's button hands it up unaltered, the page
 * keeps it in its dialog state, and the dialog reads everything it shows and sends from it.
 */
export interface StatusChange {
  kind: "promotion" | "campaign";
  id: string;
  name: string;
  /** A campaign is never activated again. */
  action: "activate" | "pause" | "archive";
  /** When the promotion ended, if it has: activating it changes nothing then. */
  endedAt?: string | undefined;
}

/**
 * Pausing and activating share one permission, while archiving takes another. The toast is the end
 * of a translation key, so "paused" leads to promotions.toasts.paused.
 */
const actions = {
  activate: { permission: "promotions.update", button: "success", tone: "primary", toast: "reactivated" },
  pause: { permission: "promotions.update", button: "warning", tone: "warning", toast: "paused" },
  archive: { permission: "promotions.disable", button: "danger", tone: "danger", toast: "archived" },
} as const;

/** A paused campaign can't be started again, so its pause looks as final as it is. */
const rulesOf = ({ kind, action }: StatusChange) =>
  kind === "campaign" && action === "pause"
    ? ({ ...actions.pause, button: "danger", tone: "danger" } as const)
    : actions[action];

/** Nothing for a user who may not make this change. */
export function StatusChangeButton({
  change,
  onPress,
}: {
  change: StatusChange;
  onPress: (change: StatusChange) => void;
}) {
  const { t } = useI18n();
  const { can } = useAuth();
  const { permission, button } = rulesOf(change);
  if (!can(permission)) return null;
  return (
    <Button
      variant={button}
      size="sm"
      className={change.action === "archive" ? "push" : styles.switch}
      onClick={() => onPress(change)}
    >
      {t(`common.actions.${change.action}`)}
    </Button>
  );
}

interface StatusChangeDialogProps {
  change: StatusChange;
  /** The page's own, which also tells why the lists could not be loaded again. */
  failure: Failure;
  /** Loads the lists again; false when that has failed. */
  reload: () => Promise<boolean>;
  onClose: () => void;
}

/**
 * Sends the change once it is confirmed, loads the lists again, and only then tells the outcome
 * and closes. A failure on the way leaves the dialog open with its reason.
 */
export function StatusChangeDialog({ change, failure, reload, onClose }: StatusChangeDialogProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const token = useToken();
  const notify = useToast();
  const confirming = useAction(failure);
  // The failure belongs to the page and may already hold a message from elsewhere. It is shown
  // here only after this dialog has made an attempt.
  const [wasTried, setTried] = useState(false);
  const { permission, tone, toast } = rulesOf(change);
  // Picks the text that names the end date. It doesn't block confirming; the service's answer
  // decides what the toast says.
  const isEnded = change.action === "activate" && change.endedAt !== undefined;

  async function confirm() {
    // The button is already hidden without this permission; the check is repeated at the moment of
    // sending.
    if (!can(permission)) return;
    setTried(true);
    await confirming.run(async () => {
      const { state } = await sendChange(token, change);
      // The change itself has gone through by now. If the lists can't be loaded, there is no toast
      // and the dialog stays open, showing the page's reason.
      if (!(await reload())) return;
      // An answered pause or archive counts as done. An activation counts only when the state that
      // came back is ACTIVE; otherwise the toast names the state that the promotion has instead.
      if (change.action !== "activate" || state === "ACTIVE") notify(t(`promotions.toasts.${toast}`), "good");
      else notify(t("promotions.toasts.notApplied", { status: t(statusKey("promotion", state)) }));
      onClose();
    });
  }

  return (
    <ConfirmDialog
      open
      icon={TriangleAlert}
      title={t(confirmTitle(change))}
      confirmLabel={t("common.actions.confirm")}
      tone={tone}
      busy={confirming.isBusy}
      error={wasTried && failure.text}
      onConfirm={confirm}
      onCancel={onClose}
    >
      <p>
        <b>{change.name}</b>
        <br />
        {isEnded
          ? t("promotions.confirm.activateEnded", { date: dateTime(change.endedAt) })
          : t(confirmDescription(change))}
      </p>
    </ConfirmDialog>
  );
}

/**
 * Archiving a campaign gives promotions.confirm.archiveCampaignTitle. Activation needs no kind in
 * its key, as only promotions are activated.
 */
function confirmTitle({ kind, action }: StatusChange) {
  if (action === "activate") return "promotions.confirm.activateTitle";
  return `promotions.confirm.${action}${kind === "promotion" ? "Promotion" : "Campaign"}Title` as const;
}

/**
 * Only a pause reads differently for the two kinds; the other actions have one text each, such as
 * promotions.confirm.archiveDescription.
 */
function confirmDescription({ kind, action }: StatusChange) {
  if (action !== "pause") return `promotions.confirm.${action}Description` as const;
  return kind === "promotion"
    ? "promotions.confirm.pausePromotionDescription"
    : "promotions.confirm.pauseCampaignDescription";
}

/**
 * For a promotion the action is also the name of the service method. For a campaign everything but
 * "pause" becomes archiveBatch, which relies on no campaign coming with "activate".
 */
function sendChange(token: string, { kind, id, action }: StatusChange): Promise<{ state: string }> {
  if (kind === "promotion") return service.promotions[action]({ token, promotionId: id });
  return service.promotionCodes[action === "pause" ? "pauseBatch" : "archiveBatch"]({ token, batchId: id });
}
