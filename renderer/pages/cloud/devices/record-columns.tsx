/*
 * Builds the table columns for the local activation records: what the record is, whose it is, the
 * state of its codes and how long they last. The block button is a separate column, so the caller
 * can leave it out. Cells that need several lines are small components, fed by the record's
 * `activationSummary`. Whether a block is confirmed comes from the caller's `isBlocked`, which the
 * code cell and the block button share, so the two can't disagree.
 */
import { Monitor } from "lucide-react";
import type { Translate } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { withColon } from "../../../shell/format.ts";
import { Badge, Button, type Column, Disclosure, StatusBadge } from "../../../shell/kit/index.ts";
import { roleLabel } from "../../../shell/role-label.ts";
import cloudStyles from "../cloud.module.css";
import type { StoreDevice } from "../records.ts";
import { DeviceDate } from "./device-date.tsx";
import styles from "./devices.module.css";

/**
 * Passed as a function because the panel also counts blocks confirmed since the list was read,
 * which the record itself doesn't show.
 */
type IsBlocked = (record: StoreDevice) => boolean;

export const recordColumns = (t: Translate, isBlocked: IsBlocked): Column<StoreDevice>[] => [
  {
    key: "record",
    header: t("users.activationRecords.record"),
    kind: "name",
    render: (record) => <RecordCell record={record} />,
  },
  {
    key: "store",
    header: t("users.devices.store"),
    dispensable: true,
    maxWidthPx: 150,
    render: ({ storeName }) => storeName,
  },
  {
    key: "user",
    header: t("users.devices.userRole"),
    maxWidthPx: 180,
    // User and role fall back separately, so a record without a user can still show its role.
    render: ({ userName }) => userName ?? t("users.devices.unassigned"),
    below: { render: ({ roleName }) => (roleName ? roleLabel(roleName, t) : t("users.devices.noRole")) },
  },
  {
    key: "activation",
    header: t("users.activationRecords.stateFilter"),
    render: (record) => <CodesCell record={record} isBlocked={isBlocked(record)} />,
  },
  {
    key: "validity",
    header: t("users.activationRecords.expiry"),
    render: (record) => <ValidityCell record={record} />,
  },
];

/**
 * `disabled` applies to the whole column, so one running block holds back the buttons of all rows.
 */
interface BlockColumnOptions {
  isBlocked: IsBlocked;
  disabled: boolean;
  onBlock: (record: StoreDevice) => void;
}

/**
 * Needs the same `isBlocked` as `recordColumns`; with another one, a row could show a confirmed
 * block and still offer the button.
 */
export const blockColumn = (
  t: Translate,
  { isBlocked, disabled, onBlock }: BlockColumnOptions,
): Column<StoreDevice> => ({
  key: "actions",
  header: t("tables.columns.actions"),
  render(record) {
    const { available, revoked } = record.activationSummary;
    // There is nothing to block without available or revoked codes, and nothing left to do once
    // the cloud has confirmed. With 0 available and 2 revoked but unconfirmed, the button stays
    // and asks only for the cloud's confirmation; with 3 available it offers the block itself.
    if (available + revoked === 0 || isBlocked(record)) return null;
    return (
      <Button
        variant="danger"
        size="sm"
        aria-label={t("users.activationRecords.blockFor", { name: record.name })}
        disabled={disabled}
        onClick={() => onBlock(record)}
      >
        {t(available > 0 ? "users.activationRecords.blockAction" : "users.activationRecords.confirmCloudAction")}
      </Button>
    );
  },
});

/**
 * The notes are folded away and keep their line breaks; without notes there is no fold at all.
 */
function RecordCell({ record }: { record: StoreDevice }) {
  const { t } = useI18n();
  return (
    <div className={cloudStyles.sentences}>
      <b className="row">
        <Monitor className="icon soft" />
        {record.name}
      </b>
      <div className={styles.lines}>
        <small>
          {withColon(t("users.activationRecords.recordCode"))} {record.code}
        </small>
        <small>{t(`users.devices.types.${record.type}`)}</small>
      </div>
      {record.notes && (
        <Disclosure title={t("users.devices.notes")}>
          <p className="lines-kept">{record.notes}</p>
        </Disclosure>
      )}
    </div>
  );
}

/**
 * Revoked codes alone don't mean that the cloud knows: until `isBlocked` is true, the line says
 * "unconfirmed" and gets the "watch" class.
 */
function CodesCell({ record, isBlocked }: { record: StoreDevice; isBlocked: boolean }) {
  const { t } = useI18n();
  // Each line has its own condition, so with 2 available, 1 revoked and no last use, the cell
  // shows the state, the count and the cloud line.
  const { state, available, revoked, lastUsedAt } = record.activationSummary;
  return (
    <div className={styles.lines}>
      <StatusBadge of="activationRecord" status={state} plain={state === "USED"} />
      {available > 0 && <small>{t("users.activationRecords.availableCount", { count: available })}</small>}
      {lastUsedAt && (
        <small>
          {t("users.activationRecords.lastUse")} <DeviceDate instant={lastUsedAt} />
        </small>
      )}
      {revoked > 0 && (
        <small className={isBlocked ? undefined : "watch"}>
          {t(isBlocked ? "users.activationRecords.cloudConfirmed" : "users.activationRecords.cloudUnconfirmed")}
        </small>
      )}
    </div>
  );
}

/**
 * Describes only codes that can still be used.
 */
function ValidityCell({ record }: { record: StoreDevice }) {
  const { t } = useI18n();
  // Both lines can show together, as a record may have one code without an expiry and another with
  // one.
  const { available, hasNonExpiringCode, nextExpiryAt } = record.activationSummary;
  // Comes first, so that an expiry is never shown when no code is available.
  if (available === 0) return <span className={styles.noCode}>{t("users.activationRecords.noneAvailable")}</span>;
  return (
    <div className={styles.lines}>
      {hasNonExpiringCode && <Badge tone="warning">{t("users.activationRecords.noExpiry")}</Badge>}
      {nextExpiryAt && (
        <>
          <small>{t("users.activationRecords.nextExpiry")}</small> <DeviceDate instant={nextExpiryAt} />
        </>
      )}
    </div>
  );
}
