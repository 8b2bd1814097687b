/*
 * Builds the table columns for installations, with their name, activation, access, last contact
 * and exchange, and the buttons that open one. The caller decides what a button does and whether a
 * device may be edited; the columns only pass on the row and the step. Dates and labels that are
 * missing fall back to a text, so no main cell is left blank.
 */
import { Monitor } from "lucide-react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { Badge, Button, type Column, NameCell, StatusBadge } from "../../../shell/kit/index.ts";
import type { Installation } from "../records.ts";
import type { Restriction } from "./capabilities.ts";
import { DeviceDate } from "./device-date.tsx";
import { methodLabel, nameInSentence, shownName } from "./installation-names.ts";
import { ManageButton } from "./manage-button.tsx";
import type { EditorStep } from "./use-capability-editor.ts";

interface InstallationActions {
  /**
   * Asked for each row; null leaves the manage button usable, anything else disables it and
   * explains why.
   */
  restrictionOf: (device: Installation) => Restriction;
  /**
   * The panel sets this while the list loads, so a dialog isn't opened on a row that is about to
   * be replaced.
   */
  disabled: boolean;
  /**
   * The step is where the dialog begins: "details" to read, "edit" to go straight to the
   * capabilities.
   */
  onOpen: (device: Installation, step: EditorStep) => void;
}

/**
 * A plain function and not a hook, so the translations must be handed in.
 */
export const installationColumns = (
  t: Translate,
  { restrictionOf, disabled, onOpen }: InstallationActions,
): Column<Installation>[] => [
  {
    key: "device",
    header: t("users.devices.device"),
    kind: "name",
    // An empty version is treated like a missing one and shown as unknown.
    render: (device) => (
      <NameCell
        start={<Monitor className="icon soft" />}
        name={shownName(device, t)}
        detail={
          device.clientVersion
            ? t("users.cloudDevices.version", { version: device.clientVersion })
            : t("users.cloudDevices.versionUnknown")
        }
        end={device.isCurrentDevice && <Badge tone="info">{t("users.cloudDevices.current")}</Badge>}
      />
    ),
  },
  {
    key: "activation",
    header: t("users.cloudDevices.activation"),
    dispensable: "early",
    // The date below is the activation, or the creation when `activatedAt` is null or undefined.
    render: (device) => methodLabel(device, t),
    below: { render: ({ activatedAt, createdAt }) => <DeviceDate instant={activatedAt ?? createdAt} /> },
  },
  {
    key: "access",
    header: t("users.cloudDevices.authorization"),
    render: ({ status }) => <StatusBadge of="installation" status={status} plain={status === "ACTIVE"} />,
  },
  {
    key: "contact",
    header: t("users.cloudDevices.lastContact"),
    dispensable: true,
    render: ({ lastSeenAt }) => <DeviceDate instant={lastSeenAt} />,
  },
  {
    key: "exchange",
    header: t("users.cloudDevices.lastExchange"),
    // Without a sync, this cell says that there is no evidence and the line below stays empty;
    // calling `DeviceDate` there regardless would add a second "not reported" text.
    render: ({ lastSyncAt }) =>
      lastSyncAt ? (
        <Badge tone="success" plain>
          {t("users.cloudDevices.confirmed")}
        </Badge>
      ) : (
        <span className="soft">{t("users.cloudDevices.noEvidence")}</span>
      ),
    below: { render: ({ lastSyncAt }) => lastSyncAt && <DeviceDate instant={lastSyncAt} /> },
  },
  {
    key: "details",
    header: t("common.actions.details"),
    // The visible words are the same in every row, so the label for assistive technology names the
    // device, by its id if it has no name.
    render: (device) => (
      <div className="row">
        <Button
          variant="secondary"
          size="sm"
          aria-label={t("users.cloudDevices.detailsFor", { name: nameInSentence(device) })}
          disabled={disabled}
          onClick={() => onOpen(device, "details")}
        >
          {t("common.actions.details")}
        </Button>
        <ManageButton restriction={restrictionOf(device)} disabled={disabled} onClick={() => onOpen(device, "edit")} />
      </div>
    ),
  },
];
