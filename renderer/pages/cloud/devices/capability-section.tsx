/*
 * Shows what one installation may exchange with the cloud, and lets an administrator change that
 * in three steps: the details, a form of check boxes and a review. The step, the selection, the
 * reason and the changes live in the editor passed in, and the components here read them and
 * report input back to it. CapabilitySection picks the component for the current step. Labels and
 * the question of what is allowed come from the rules in capabilities.ts, so that the three steps
 * agree. Nothing here sends the changes.
 */
import { Shield } from "lucide-react";
import type { ReactNode } from "react";
import { isRecognizedCapability, legacyCloudCapability } from "../../../../shared/cloud/capabilities.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { withColon } from "../../../shell/format.ts";
import { Badge, Check, Disclosure, Field, Notice, Section } from "../../../shell/kit/index.ts";
import cloudStyles from "../cloud.module.css";
import type { Installation } from "../records.ts";
import {
  type CapabilityChoice,
  capabilityLabel,
  cloudCapabilityAllowed,
  cloudCapabilityChoices,
  legacySuccessors,
} from "./capabilities.ts";
import { DeviceDate } from "./device-date.tsx";
import styles from "./devices.module.css";
import { nameInSentence } from "./installation-names.ts";
import { ManageButton } from "./manage-button.tsx";
import type { CapabilityEditor } from "./use-capability-editor.ts";

/**
 * Start of the translation keys below, which are completed with a step's notice, a restriction or
 * the key of a choice.
 */
const texts = "users.cloudDevices.permissions";

/**
 * Keyed by the editor's step, so a new step needs an entry here.
 */
const legacyNotices = {
  details: "legacyAdministrationHelp",
  edit: "legacyReplacementHelp",
  confirm: "legacyReplacementReviewHelp",
} as const;

/**
 * Undefined where the capabilities are not reported, which hides the notice just as false does.
 */
const holdsLegacy = ({ capabilities }: Installation) => capabilities?.includes(legacyCloudCapability);

export function CapabilitySection({ editor }: { editor: CapabilityEditor }) {
  const { t } = useI18n();
  const { device, step, restriction } = editor;
  // The restriction is shown in each step and not just in the details. One that arises during an
  // edit therefore appears above the form, whose boxes it also disables.
  return (
    <Section
      heading={
        <span className="row">
          <Shield className="icon soft" />
          {t(`${texts}.title`)}
        </span>
      }
      actions={step === "details" && <ManageButton restriction={restriction} onClick={editor.beginEdit} />}
    >
      <p className="small soft">{t(`${texts}.moduleHelp`)}</p>
      {holdsLegacy(device) && (
        <Notice slim tone="warning">
          {t(`${texts}.${legacyNotices[step]}`)}
        </Notice>
      )}
      {restriction && <Notice slim>{t(`${texts}.${restriction}`)}</Notice>}
      {step === "details" && <HeldCapabilities device={device} />}
      {step === "edit" && <Selection editor={editor} />}
      {step === "confirm" && <Review editor={editor} />}
    </Section>
  );
}

function ChoiceName({ choice }: { choice: CapabilityChoice }) {
  const { t } = useI18n();
  return (
    <>
      {capabilityLabel(choice.value, t)} {choice.isSensitive && <Badge tone="warning">{t("users.sensitive")}</Badge>}
    </>
  );
}

/**
 * Null is kept apart from false, so that an installation whose capabilities are not reported does
 * not look like one that was refused them.
 */
function AllowedBadge({ isAllowed }: { isAllowed: boolean | null }) {
  const { t } = useI18n();
  if (isAllowed) return <Badge tone="success">{t(`${texts}.allowed`)}</Badge>;
  return <Badge>{t(isAllowed === null ? `${texts}.notReported` : `${texts}.denied`)}</Badge>;
}

/** An installation that holds an unknown capability is read only, so only this step can meet one. */
function HeldCapabilities({ device }: { device: Installation }) {
  const { t } = useI18n();
  const unknown = device.capabilities?.filter((value) => !isRecognizedCapability(value)) ?? [];
  // The list runs over the choices and not over what is held, so refused rights appear too. An
  // installation with "*" shows each of them as allowed, and one with the legacy capability shows
  // both its successors as allowed.
  return (
    <>
      <ul className={styles.capabilities}>
        {cloudCapabilityChoices.map((choice) => (
          <li key={choice.value}>
            <div className="grow">
              <b>
                <ChoiceName choice={choice} />
              </b>
              <p className="small soft">{t(`${texts}.items.${choice.key}.description`)}</p>
            </div>
            <AllowedBadge isAllowed={cloudCapabilityAllowed(device.capabilities, choice.value)} />
          </li>
        ))}
      </ul>
      {unknown.length > 0 && (
        <div>
          <b>{t(`${texts}.otherCapabilities`)}</b>
          <p className="small soft">{t(`${texts}.otherReadOnly`)}</p>
          <p className="wrap">
            {unknown.map((value) => (
              <code key={value}>{value}</code>
            ))}
          </p>
        </div>
      )}
      <ChangeHistory changes={device.capabilityChanges ?? []} />
    </>
  );
}

function ChangeHistory({ changes }: { changes: NonNullable<Installation["capabilityChanges"]> }) {
  const { t } = useI18n();
  if (changes.length === 0) return null;
  // Lists the values of the first list that the second lacks; swapping the arguments turns grants
  // into removals. If a change goes from "sync:read" to "sync:read" and "sync:write:users", the
  // grant line names users alone, and the remove line yields false, which React does not draw.
  function line(heading: "grant" | "remove", values: readonly string[], without: readonly string[]) {
    const labels = values.filter((value) => !without.includes(value)).map((value) => capabilityLabel(value, t));
    return (
      labels.length > 0 && (
        <p>
          {withColon(t(`${texts}.${heading}`))} {labels.join(", ")}
        </p>
      )
    );
  }
  return (
    <Disclosure title={t(`${texts}.history`)}>
      <ol className={styles.history}>
        {changes.map((change) => (
          <li key={change.id}>
            <b>
              <DeviceDate instant={change.createdAt} />
            </b>
            <p>
              {t(`${texts}.changedBy`)} <code>{change.actorDeviceId}</code>
            </p>
            {line("grant", change.afterCapabilities, change.beforeCapabilities)}
            {line("remove", change.beforeCapabilities, change.afterCapabilities)}
            {change.reason && (
              <p>
                {withColon(t(`${texts}.reason`))} {change.reason}
              </p>
            )}
          </li>
        ))}
      </ol>
    </Disclosure>
  );
}

function Selection({ editor }: { editor: CapabilityEditor }) {
  const { t } = useI18n();
  // Returns the reason why a box cannot be changed, or null where it can. The right to read is
  // fixed because an edit always begins with it ticked. Any other box is open if the editor may
  // grant the right or the installation already has it, so a right that cannot be granted can
  // still be taken away. This looks at the device and not at the selection, so a box that was just
  // cleared can be ticked again. An unknown answer counts as not held.
  function whyFixed(value: string) {
    if (value === "sync:read") return t(`${texts}.readRequired`);
    const canChange = editor.grantable.includes(value) || cloudCapabilityAllowed(editor.device.capabilities, value);
    return canChange ? null : t(`${texts}.cannotGrant`);
  }
  return (
    <>
      <div className="form-grid two">
        {cloudCapabilityChoices.map((choice) => {
          // Used twice: the note is shown in the hint and its presence disables the box, so a
          // fixed box always says why. A restriction disables the boxes without a note, as the
          // section already shows it above.
          const note = whyFixed(choice.value);
          return (
            <Check
              key={choice.value}
              label={<ChoiceName choice={choice} />}
              hint={
                <>
                  {t(`${texts}.items.${choice.key}.description`)} {note && <span className={styles.note}>{note}</span>}
                </>
              }
              checked={editor.selection.includes(choice.value)}
              disabled={note !== null || editor.restriction !== null}
              onCheck={(isChosen) => editor.choose(choice.value, isChosen)}
            />
          );
        })}
      </div>
      <Field
        label={t(`${texts}.reason`)}
        placeholder={t(`${texts}.reasonPlaceholder`)}
        maxLength={300}
        value={editor.reason}
        onValue={editor.setReason}
      />
    </>
  );
}

/**
 * Shows the changes as the editor has worked them out and compares nothing itself. A reason made
 * up of spaces alone is left out.
 */
function Review({ editor: { device, changes, selection, reason } }: { editor: CapabilityEditor }) {
  const { t } = useI18n();
  // An empty list drops its heading as well, so a change that only removes rights shows no heading
  // for grants.
  const list = (heading: "grant" | "remove" | "resultingRights", items: readonly ReactNode[]) =>
    items.length > 0 && (
      <div>
        <b>{t(`${texts}.${heading}`)}</b>
        <ul className={cloudStyles.bullets}>{items}</ul>
      </div>
    );
  // The resulting rights are listed only where the legacy capability is replaced, since its
  // removal alone does not tell which half of it remains. If users stays ticked and configuration
  // is cleared, the review shows administration as removed, users as allowed and configuration as
  // denied.
  const successors = holdsLegacy(device) ? legacySuccessors : [];
  return (
    <>
      <div>
        <h3>{t(`${texts}.confirmTitle`)}</h3>
        <p>{t(`${texts}.confirmDescription`, { name: nameInSentence(device) })}</p>
      </div>
      {list(
        "grant",
        changes.added.map((choice) => (
          <li key={choice.value}>
            <ChoiceName choice={choice} />
          </li>
        )),
      )}
      {list(
        "remove",
        changes.removed.map((value) => <li key={value}>{capabilityLabel(value, t)}</li>),
      )}
      {list(
        "resultingRights",
        successors.map((value) => (
          <li key={value}>
            {capabilityLabel(value, t)} <AllowedBadge isAllowed={selection.includes(value)} />
          </li>
        )),
      )}
      <p className="small soft">{t(`${texts}.recoveryHelp`)}</p>
      {reason.trim() && (
        <p>
          <b>{withColon(t(`${texts}.reason`))}</b> {reason.trim()}
        </p>
      )}
    </>
  );
}
