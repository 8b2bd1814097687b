/*
 * Shows one activity record in a modal: a summary, titled groups of labelled values, and optional
 * metadata that can be unfolded. Titles and labels arrive as translation keys and are translated
 * here, while values arrive ready to render. Callers can pass dates through `optionalDate`, whose
 * null for a missing instant ends in the same dash as any other missing value.
 */
import type { ReactNode } from "react";
import type { LabelKey } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { dateTime } from "../../../shell/format.ts";
import { Button, Disclosure, Fact, Facts, Modal, Section } from "../../../shell/kit/index.ts";
import styles from "./activity.module.css";

export interface DetailGroup {
  title: LabelKey;
  /** Its values are identifiers and versions. */
  technical?: boolean;
  /**
   * The label doubles as the React key, so it must be unique within its group, as the title must
   * be among the groups.
   */
  fields: readonly (readonly [label: LabelKey, value: ReactNode, width?: "wide"])[];
}

interface ActivityDetailsProps {
  title: string;
  summary: ReactNode;
  groups: readonly DetailGroup[];
  metadata?: string | null;
  onClose: () => void;
}

/**
 * Only null and undefined become a dash; a 0 or an empty string is rendered as it is. Empty
 * metadata counts as none and shows no section.
 */
export function ActivityDetails({ title, summary, groups, metadata, onClose }: ActivityDetailsProps) {
  const { t } = useI18n();
  return (
    <Modal
      open
      size="xl"
      title={title}
      firstFocus=".modal-close-button"
      onClose={onClose}
      footer={
        <Button variant="secondary" onClick={onClose}>
          {t("common.actions.close")}
        </Button>
      }
    >
      <p className="row">{summary}</p>
      {groups.map((group) => (
        <Section key={group.title} heading={t(group.title)}>
          <Facts look="quiet" across={3} wraps>
            {group.fields.map(([label, value, width]) => (
              <Fact key={label} label={t(label)} wide={width === "wide"}>
                {group.technical ? <code>{value ?? "—"}</code> : (value ?? "—")}
              </Fact>
            ))}
          </Facts>
        </Section>
      ))}
      {metadata && <Metadata text={metadata} />}
    </Modal>
  );
}

function Metadata({ text }: { text: string }) {
  const { t } = useI18n();
  const title = t("apiCloud.activity.detailPanel.metadata");
  return (
    <Disclosure title={title}>
      {/* biome-ignore lint/a11y: the keyboard must reach an area that scrolls */}
      <pre className={styles.metadata} role="region" tabIndex={0} aria-label={title}>
        {readableMetadata(text)}
      </pre>
    </Disclosure>
  );
}

/**
 * Indents valid JSON by two spaces, so `{"a":1}` takes three lines. Text that does not parse is
 * shown unchanged instead of breaking the dialog.
 */
function readableMetadata(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text), null, 2);
  } catch {
    return text;
  }
}

/** The local time for the operator, and under it the exact one for support. */
export function optionalDate(instant: string | null): ReactNode {
  if (!instant) return null;
  return (
    <time dateTime={instant}>
      {dateTime(instant)} <small className={styles.instant}>{instant}</small>
    </time>
  );
}
