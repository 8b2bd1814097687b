/*
 * Joins the catalog, the queue and the print job on one page. The selection lives in a reducer
 * here, and pressed rows, scanned codes, a product named by the address and the job panel change
 * it only through actions. isMultiple decides whether a choice replaces the queue or extends it.
 * The catalog and job hooks share one failure, whose text stands above both panels.
 */
import { useReducer, useState } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { useLeaveGuard } from "../../../shell/hooks/use-leave-guard.ts";
import { ask, ErrorLine, PageHead, SearchForm } from "../../../shell/kit/index.ts";
import { leaveField, useStrayScan } from "../../../shell/scanner/use-stray-scan.ts";
import { CatalogPanel } from "./catalog-panel.tsx";
import { JobPanel } from "./job-panel.tsx";
import { emptySelection, labelSelectionReducer, labelTarget, previewItem, targetOfCode } from "./label-selection.ts";
import styles from "./labels.module.css";
import { useLabelCatalog } from "./use-label-catalog.ts";
import { useLabelJob } from "./use-label-job.ts";

export function ProductLabelsPage() {
  const { t } = useI18n();
  const failure = useFailure();
  const [selection, dispatch] = useReducer(labelSelectionReducer, emptySelection);
  const [isMultiple, setMultiple] = useState(false);
  const job = useLabelJob(selection.queue, failure, (printed) => {
    // Removing by key leaves entries that are not among the printed ones in the queue. Each action
    // works on the result of the one before, so the loop needs no fresh selection.
    for (const { key } of printed) dispatch({ type: "remove", key });
  });
  // A product with variants cannot be a target itself, so the queue is emptied until a variant is
  // chosen from the list.
  const catalog = useLabelCatalog(failure, (product) =>
    dispatch(product.hasVariants ? { type: "clear" } : { type: "replace", target: labelTarget(product) }),
  );

  // The next article may be scanned while the number of labels of the last one still has the focus.
  useStrayScan(async (code) => {
    leaveField();
    catalog.type(code);
    const found = await catalog.search(code.trim());
    const target = found && targetOfCode(found.items, code);
    // In multiple selection a code without a target leaves the queue alone, as clearing it would
    // lose the entries gathered so far. If the search gives no result at all, neither branch runs
    // and the queue stays in both modes.
    if (target) dispatch({ type: isMultiple ? "add" : "replace", target });
    // The last article's label would be printed for one that is not found, or whose variant must be chosen.
    else if (found && !isMultiple) dispatch({ type: "clear" });
  });
  useLeaveGuard(job.isPending, {
    title: t("labels.queue.leaveTitle"),
    text: t("labels.queue.leaveDescription", { count: selection.queue.length }),
    confirmLabel: t("settings.page.leave"),
    tone: "danger",
  });

  // Only turning the mode off with two or more entries loses something, so only then is there a
  // question. A refusal returns before setMultiple, and the switch, which shows isMultiple, stays
  // on. After consent the queue is cut down to the previewed entry first, so single selection
  // starts with one entry at most.
  async function requestMultiSelect(isOn: boolean) {
    if (!isOn && selection.queue.length > 1) {
      const isConfirmed = await ask({
        title: t("labels.multiple.confirmTitle"),
        text: t("labels.multiple.confirmDescription", { name: previewItem(selection)?.productName ?? "" }),
        confirmLabel: t("labels.multiple.confirmAction"),
      });
      if (!isConfirmed) return;
      dispatch({ type: "retain-preview" });
    }
    setMultiple(isOn);
  }

  return (
    <main className="page fixed">
      <PageHead
        eyebrow={t("labels.page.eyebrow")}
        title={t("labels.page.title")}
        description={t("labels.page.description")}
      />
      <ErrorLine>{failure.text}</ErrorLine>
      <div className={styles.workspace}>
        <div className={styles.catalog}>
          <SearchForm
            label={t("labels.search.label")}
            placeholder={t("labels.search.placeholder")}
            value={catalog.text}
            onValue={catalog.type}
            onSearch={catalog.search}
            takesCodes={false}
          />
          <CatalogPanel
            catalog={catalog}
            queue={selection.queue}
            isMultiple={isMultiple}
            onMultiple={requestMultiSelect}
            onSelect={(target) => dispatch({ type: isMultiple ? "toggle" : "replace", target })}
          />
        </div>
        <JobPanel selection={selection} dispatch={dispatch} job={job} />
      </div>
    </main>
  );
}
