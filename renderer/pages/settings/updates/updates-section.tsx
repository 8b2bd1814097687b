/*
 * Shows what the updater reports and offers its three actions. Status and running action come from
 * the `Updates` object, and nothing is stored here. The state picks the badge's tone and the next
 * step; the next step in turn decides which button stands out and which one can be pressed besides
 * the check.
 */
import { Download, Power, RefreshCw } from "lucide-react";
import manifest from "../../../../package.json" with { type: "json" };
import { useAuth } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { serviceSentence } from "../../../shell/errors.ts";
import { dateTime } from "../../../shell/format.ts";
import { Badge, Button, Card, Fact, Facts, Notice, type Tone } from "../../../shell/kit/index.ts";
import { type UpdateAction, type UpdateState, type Updates, updateStateLabel } from "./use-updates.ts";

/**
 * The `Record` type makes a new state from the service a type error until it has a tone here.
 */
const stateTones: Record<UpdateState, Tone> = {
  UNKNOWN: "neutral",
  UNSUPPORTED: "neutral",
  IDLE: "neutral",
  CHECKING: "warning",
  AVAILABLE: "warning",
  NOT_AVAILABLE: "success",
  DOWNLOADING: "warning",
  DOWNLOADED: "success",
  ERROR: "danger",
};

/**
 * Any state without an entry falls back to a check.
 */
const nextSteps: Partial<Record<UpdateState, UpdateAction>> = { AVAILABLE: "download", DOWNLOADED: "install" };

/**
 * `as const` keeps the actions as literal types; as plain strings they wouldn't fit `isPossible`
 * and `run`.
 */
const buttons = [
  { action: "check", label: "common.actions.check", icon: RefreshCw },
  { action: "download", label: "common.actions.download", icon: Download },
  { action: "install", label: "common.actions.installAndRestart", icon: Power },
] as const;

export function UpdatesSection({ updates: { status, running, run } }: { updates: Updates }) {
  const { t } = useI18n();
  const { can } = useAuth();
  // There is no status before the first reply, and UNKNOWN gives the badge and the buttons a state
  // to work with until then.
  const state = status?.state ?? "UNKNOWN";
  const nextStep = nextSteps[state] ?? "check";
  // An action needs an idle updater, its own permission and a fitting state; a check fits any
  // state. For a user with all three permissions, AVAILABLE enables check and download but not
  // install, and DOWNLOADED enables check and install but not download.
  const isPossible = (action: UpdateAction) =>
    running === null && can(`settings.updates.${action}`) && (action === "check" || action === nextStep);
  // The address from package.json serves until a status names one.
  const feedUrl = status?.feedUrl ?? manifest.config.update_feed;
  // Null and 0 differ below: null shows a dash, 0 shows "0 %", and 41.6 is rounded to "42 %".
  const progressPercent = status?.progressPercent ?? null;

  return (
    <Card heading={t("settings.updates.title")} description={t("settings.updates.description")}>
      <div className="stack">
        <Facts across={3}>
          <Fact label={t("settings.updates.installedVersion")}>{status?.currentVersion ?? "-"}</Fact>
          <Fact label={t("settings.updates.status")}>
            <Badge tone={stateTones[state]}>{t(updateStateLabel(state))}</Badge>
          </Fact>
          <Fact label={t("settings.updates.availableVersion")}>
            {status?.availableVersion ?? status?.downloadedVersion ?? "-"}
          </Fact>
          <Fact label={t("settings.updates.updateServer")} title={feedUrl}>
            {feedUrl}
          </Fact>
          <Fact label={t("settings.updates.lastCheck")}>{dateTime(status?.lastCheckedAt)}</Fact>
          <Fact label={t("settings.updates.progress")}>
            {progressPercent === null ? "-" : `${Math.round(progressPercent)} %`}
          </Fact>
        </Facts>
        {status?.error && (
          <Notice tone="warning" slim title={t("settings.updates.unavailable")}>
            {serviceSentence(status.error)}
          </Notice>
        )}
        <div className="row">
          {buttons.map(({ action, label, icon }) => (
            <Button
              key={action}
              type="button"
              variant={action === nextStep ? "primary" : "secondary"}
              icon={icon}
              disabled={!isPossible(action)}
              loading={running === action}
              onClick={() => run(action)}
            >
              {t(label)}
            </Button>
          ))}
        </div>
      </div>
    </Card>
  );
}
