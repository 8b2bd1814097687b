/*
 * Shows the print job: the enlarged preview, the queue with a quantity for each entry, the print
 * settings and the print button. It keeps no state of its own; what it shows is worked out at each
 * render from the selection and the job. Controls of the queue and the preview send a LabelAction
 * through dispatch and get their new values back with the next selection. Printing does not pass
 * through dispatch but calls job.print directly.
 */
import { ChevronLeft, ChevronRight, Printer, Tag, Trash2 } from "lucide-react";
import { labelJobLimits, labelScanCode } from "../../../../shared/printing/label.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import {
  Badge,
  Button,
  Card,
  EmptyState,
  ErrorLine,
  Records,
  ScrollArea,
  Section,
  Stepper,
} from "../../../shell/kit/index.ts";
import { LabelPreview } from "./label-preview.tsx";
import {
  type LabelAction,
  type LabelQueueItem,
  type LabelSelection,
  labelCount,
  previewItem,
} from "./label-selection.ts";
import styles from "./labels.module.css";
import { PrintSettings } from "./print-settings.tsx";
import type { LabelJob } from "./use-label-job.ts";

type Dispatch = (action: LabelAction) => void;

export function JobPanel({
  selection,
  dispatch,
  job,
}: {
  selection: LabelSelection;
  dispatch: Dispatch;
  job: LabelJob;
}) {
  const { t } = useI18n();
  const { queue } = selection;
  // This is the queue's own object, not a copy, which the indexOf and === comparisons below depend
  // on. It is undefined only for an empty queue, so it also serves as the test for one, both for
  // the empty state and for the print button.
  const shown = previewItem(selection);
  const count = labelCount(selection);
  // The limit itself is still allowed; one label more turns the badge to danger, shows the error
  // line and disables printing.
  const isTooLarge = count > labelJobLimits.labels;
  // labelCount takes a null quantity as 0, so the total can look fine while a field is empty:
  // entries of 3 and null add up to 3. This separate test keeps the button disabled until each
  // entry has a number.
  const isUnclear = queue.some(({ quantity }) => quantity === null);
  const usualTone = shown ? "info" : "neutral";
  return (
    <Card
      as="aside"
      flush
      className={styles.panel}
      heading={t("labels.preview.title")}
      description={t("labels.queue.summary", { items: queue.length, labels: count })}
      actions={<Badge tone={isTooLarge ? "danger" : usualTone}>{count}</Badge>}
    >
      <ScrollArea>
        {shown ? (
          <>
            <section className={styles.stage} aria-label={t("labels.preview.title")}>
              <LabelPreview item={shown} format={job.format} content={job.content} />
              {queue.length > 1 && (
                <PreviewNavigation current={queue.indexOf(shown) + 1} total={queue.length} dispatch={dispatch} />
              )}
            </section>
            <Section
              className={styles.queueHead}
              heading={t("labels.queue.title")}
              actions={<span className="small soft">{t("labels.queue.itemsCount", { count: queue.length })}</span>}
            />
            <Records>
              {queue.map((item) => (
                <QueueRow key={item.key} item={item} isShown={item === shown} dispatch={dispatch} />
              ))}
            </Records>
          </>
        ) : (
          <EmptyState icon={Tag} title={t("labels.queue.empty")}>
            {t("labels.queue.emptyHelp")}
          </EmptyState>
        )}
        <PrintSettings job={job} />
      </ScrollArea>
      <footer className={styles.printing}>
        <ErrorLine slim>{isTooLarge && t("labels.validation.maxLabels")}</ErrorLine>
        <p className="row small">
          <span className="soft">{t("labels.queue.total")}</span>
          <b className="push">{t("labels.queue.labelCount", { count })}</b>
        </p>
        <Button
          size="lg"
          fullWidth
          icon={Printer}
          loading={job.isPrinting}
          disabled={!shown || isTooLarge || isUnclear || job.arePrintersLoading}
          onClick={job.print}
        >
          {t("labels.actions.print")}
        </Button>
      </footer>
    </Card>
  );
}

/**
 * Rendered only when the queue has more than one entry. The position counts from 1, so the caller
 * adds 1 to the index.
 */
function PreviewNavigation({ current, total, dispatch }: { current: number; total: number; dispatch: Dispatch }) {
  const { t } = useI18n();
  // Calling move returns the click handler, so nothing is dispatched during rendering. The reducer
  // wraps round at both ends: with three entries, next on 3 leads to 1. That is why neither button
  // is disabled at the first or last entry.
  const move = (direction: -1 | 1) => () => dispatch({ type: "move-preview", direction });
  return (
    <nav className="row small" aria-label={t("labels.preview.navigation")}>
      <Button
        variant="secondary"
        size="sm"
        icon={ChevronLeft}
        title={t("labels.preview.previous")}
        onClick={move(-1)}
      />
      {t("labels.preview.position", { current, total })}
      <Button variant="secondary" size="sm" icon={ChevronRight} title={t("labels.preview.next")} onClick={move(1)} />
    </nav>
  );
}

/**
 * The controls name their entry by key and not by position, so an action still meets the right
 * entry after others have been removed. The second line of the row falls back step by step: the
 * variant's name, else the code that would be scanned, else the text for no code. While a quantity
 * is null the row stays in the queue, and the print button waits.
 */
function QueueRow({ item, isShown, dispatch }: { item: LabelQueueItem; isShown: boolean; dispatch: Dispatch }) {
  const { t } = useI18n();
  const { key, productName: name } = item;
  return (
    <li className="record inline" aria-current={isShown || undefined}>
      <button
        type="button"
        className={styles.identity}
        aria-label={t("labels.actions.previewItem", { name })}
        aria-current={isShown || undefined}
        onClick={() => dispatch({ type: "preview", key })}
      >
        <b className="cut">{name}</b>
        <small className="cut">{item.variantName ?? labelScanCode(item) ?? t("labels.catalog.noCode")}</small>
      </button>
      <fieldset aria-label={t("labels.fields.quantity")}>
        <Stepper
          value={item.quantity}
          min={1}
          max={labelJobLimits.copiesPerItem}
          labels={{
            field: t("labels.fields.quantityFor", { name }),
            less: t("labels.actions.decrease"),
            more: t("labels.actions.increase"),
          }}
          onValue={(quantity) => dispatch({ type: "set-quantity", key, quantity })}
        />
      </fieldset>
      <Button
        variant="ghost"
        size="sm"
        icon={Trash2}
        title={t("common.actions.remove")}
        aria-label={t("labels.actions.removeItem", { name })}
        onClick={() => dispatch({ type: "remove", key })}
      />
    </li>
  );
}
