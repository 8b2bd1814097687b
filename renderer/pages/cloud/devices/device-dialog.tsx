/*
 * Shows one installation in a modal, as details with its evidence or as an edit of its
 * capabilities that ends in a confirmation. `useCapabilityEditor` holds the step, the changes, the
 * reason and the saving state, and the same editor object goes to the capability section and the
 * footer, so both act on one draft. The footer moves from "edit" to "confirm" and back, and saves
 * only from "confirm". The details step has no footer.
 */
import { Cloud, KeyRound } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { formatNumber } from "../../../shell/format.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { Button, CancelButton, ErrorLine, Fact, Facts, Modal, Section } from "../../../shell/kit/index.ts";
import type { Installation } from "../records.ts";
import { CapabilitySection } from "./capability-section.tsx";
import { DeviceDate } from "./device-date.tsx";
import { methodLabel, shownName, statusLabel } from "./installation-names.ts";
import { type CapabilityEditor, type CapabilityEditorOptions, useCapabilityEditor } from "./use-capability-editor.ts";

/**
 * The editor's own options pass through the dialog untouched; only these two callbacks are used by
 * the dialog itself.
 */
interface DeviceDialogProps extends CapabilityEditorOptions {
  onRefresh: () => void;
  onClose: () => void;
}

/**
 * The modal can't be closed while a save is running, and its first focus goes to an enabled
 * checkbox.
 */
export function DeviceDialog({ onRefresh, onClose, ...options }: DeviceDialogProps) {
  const { t } = useI18n();
  const editor = useCapabilityEditor(options);
  const { device, step } = editor;
  // In the details step nothing counts as edited. In the other steps a pending change or a written
  // reason does, but a reason of only spaces trims to "" and doesn't count.
  const isEdited = step !== "details" && (editor.changes.exist || editor.reason.trim() !== "");
  // `leave` stands between the modal's close and `onClose`, so closing an edited draft goes
  // through the guard with its question.
  const leave = useLeaveGuard(isEdited, unsavedChangesQuestion(t));
  return (
    <Modal
      open
      size="lg"
      title={shownName(device, t)}
      closeDisabled={editor.isSaving}
      firstFocus="[type=checkbox]:enabled"
      onClose={() => leave(onClose)}
      footer={step !== "details" && <EditorFooter editor={editor} onRefresh={onRefresh} />}
    >
      {step === "details" && <Evidence device={device} />}
      <CapabilitySection editor={editor} />
    </Modal>
  );
}

/**
 * Values that may be missing get a "not reported" text, so that a gap in the record isn't taken
 * for a failed display.
 */
function Evidence({ device }: { device: Installation }) {
  const { t } = useI18n();
  // Matches what `DeviceDate` shows, for the values that aren't dates. The version uses `||`, so
  // an empty one counts as missing; the revision uses `??`, so revision 0 is shown as 0.
  const notReported = <span className="soft">{t("users.devices.notReported")}</span>;
  return (
    <>
      <p className="small soft">{t("users.cloudDevices.evidenceHelp")}</p>
      <Section
        heading={
          <span className="row">
            <KeyRound className="icon soft" />
            {t("users.cloudDevices.identity")}
          </span>
        }
      >
        <Facts look="quiet" across={4} wraps>
          <Fact label={t("users.cloudDevices.sourceFilter")}>{methodLabel(device, t)}</Fact>
          <Fact label={t("users.cloudDevices.authorization")}>{statusLabel(device, t)}</Fact>
          <Fact label={t("users.cloudDevices.registeredAt")}>
            <DeviceDate instant={device.createdAt} />
          </Fact>
          <Fact label={t("users.cloudDevices.activatedAt")}>
            <DeviceDate instant={device.activatedAt} />
          </Fact>
          <Fact wide label={t("users.cloudDevices.installationId")}>
            <code>{device.deviceId}</code>
          </Fact>
        </Facts>
      </Section>
      <Section
        heading={
          <span className="row">
            <Cloud className="icon soft" />
            {t("users.cloudDevices.activity")}
          </span>
        }
      >
        <Facts look="quiet" across={3} wraps>
          <Fact label={t("users.cloudDevices.lastContact")}>
            <DeviceDate instant={device.lastSeenAt} />
          </Fact>
          <Fact label={t("users.cloudDevices.clientVersion")}>{device.clientVersion || notReported}</Fact>
          <Fact label={t("users.cloudDevices.lastPush")}>
            <DeviceDate instant={device.lastPushAt} />
          </Fact>
          <Fact label={t("users.cloudDevices.lastAcknowledged")}>
            <DeviceDate instant={device.lastAcknowledgedAt} />
          </Fact>
          <Fact label={t("users.cloudDevices.eventCount")}>{formatNumber(device.receivedEventCount)}</Fact>
          <Fact label={t("users.cloudDevices.revision")}>{device.appliedRevision ?? notReported}</Fact>
        </Facts>
      </Section>
    </>
  );
}

/**
 * Rendered only outside the details step, so what isn't "edit" here is treated as the
 * confirmation.
 */
function EditorFooter({ editor, onRefresh }: { editor: CapabilityEditor; onRefresh: () => void }) {
  const { t } = useI18n();
  // One `canSave` gates both the way to the confirmation and the save itself, so a draft that
  // stops being savable after the first button is still held back at the second.
  const { goTo, canSave, isSaving } = editor;
  // Cancel goes back to the details and leaves the modal open; this step's main button only moves
  // on and sends nothing.
  if (editor.step === "edit") {
    return (
      <>
        <CancelButton onClick={() => goTo("details")} />
        <Button disabled={!canSave} onClick={() => goTo("confirm")}>
          {t("users.cloudDevices.permissions.review")}
        </Button>
      </>
    );
  }
  // Offered only next to a save error. In the panel that owns the dialog, this closes it and loads
  // the list again, so the draft goes with it.
  const refresh = (
    <Button variant="secondary" size="sm" onClick={onRefresh}>
      {t("users.cloudDevices.permissions.refreshDevices")}
    </Button>
  );
  // Going back is disabled while saving, so the draft can't be changed under a running request.
  // After an error the buttons stay, and the save can be tried again if `canSave` allows it.
  return (
    <>
      {editor.error && (
        <ErrorLine slim action={refresh}>
          <b>{editor.error}</b>
          {t("users.cloudDevices.permissions.failedHelp")}
        </ErrorLine>
      )}
      <Button variant="secondary" disabled={isSaving} onClick={() => goTo("edit")}>
        {t("users.cloudDevices.permissions.back")}
      </Button>
      <Button loading={isSaving} disabled={!canSave} onClick={() => editor.save()}>
        {t("users.cloudDevices.permissions.confirm")}
      </Button>
    </>
  );
}
