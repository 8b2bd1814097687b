/*
 * Lays the samples out on a single page: figures first, then two columns, a run of single samples,
 * and two columns again. The page holds no state and passes no props, so a sample brings its own
 * data and can be moved without touching the others.
 */
import { classNames, PageHead } from "../../shell/kit/index.ts";
import { ButtonSamples } from "./button-samples.tsx";
import { ChartSamples } from "./chart-samples.tsx";
import styles from "./dev.module.css";
import { DialogSamples } from "./dialog-samples.tsx";
import { FieldSamples, KeyboardSamples } from "./field-samples.tsx";
import { LatestSample } from "./latest-sample.tsx";
import { LeaveSample } from "./leave-sample.tsx";
import { RecordSamples, TreeSample } from "./list-samples.tsx";
import { MessageSamples } from "./message-samples.tsx";
import { StepSamples } from "./step-samples.tsx";
import { CardSamples, FigureSamples, TableSamples } from "./table-samples.tsx";

/** Every piece of the kit in every variant, to look at and to copy from. */
export function DevPage() {
  // Samples from one module need not stand together: FieldSamples sits in a column, while
  // KeyboardSamples comes below both columns.
  return (
    <main className={classNames("page", styles.sheet)}>
      <PageHead title="Le kit" description="Chaque pièce de l’interface, dans chaque variante." />
      <FigureSamples />
      <div className={styles.columns}>
        <div className="stack">
          <ButtonSamples />
          <TableSamples />
          <DialogSamples />
        </div>
        <div className="stack">
          <FieldSamples />
          <MessageSamples />
        </div>
      </div>
      <KeyboardSamples />
      <LatestSample />
      <LeaveSample />
      <CardSamples />
      <StepSamples />
      <ChartSamples />
      <div className={styles.columns}>
        <RecordSamples />
        <TreeSample />
      </div>
    </main>
  );
}
