/*
 * Shows one audit entry in a dialog. The short facts reuse the table's columns, header and render
 * function alike, so both views word them the same way; the reason and the stored values follow.
 */
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Fact, Facts, Modal, Section } from "../../shell/kit/index.ts";
import styles from "./audit.module.css";
import { auditColumns } from "./audit-columns.tsx";
import { type AuditLogItem, prettyJson } from "./audit-entry.ts";

/**
 * These names serve both as fields of the entry and as the ends of translation keys, so a new one
 * needs both.
 */
const storedValues = ["metadata", "before", "after"] as const;

export function AuditDetail({ entry, onClose }: { entry: AuditLogItem; onClose: () => void }) {
  const { t } = useI18n();
  // Picked by name because the order here differs from the table's: the user comes second.
  const { date, user, action, entity, result } = auditColumns(t);
  return (
    <Modal open size="lg" title={t("audit.detail.title")} onClose={onClose}>
      <Facts look="quiet" across={2}>
        {[date, user, action, entity, result].map(({ key, header, render }) => (
          <Fact key={key} label={header}>
            {render(entry)}
          </Fact>
        ))}
        <Fact label={t("audit.detail.reason")}>{entry.reason ?? "-"}</Fact>
      </Facts>
      {storedValues.map((name) => (
        <Section key={name} heading={t(`audit.detail.${name}`)}>
          {entry[name] ? (
            <pre className={styles.json}>{prettyJson(entry[name])}</pre>
          ) : (
            <p className="small soft">{t("tables.empty.default")}</p>
          )}
        </Section>
      ))}
    </Modal>
  );
}
