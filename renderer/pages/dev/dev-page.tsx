import { PageHead } from "../../shell/kit/index.ts";
import { ButtonSamples } from "./button-samples.tsx";
import { DialogSamples } from "./dialog-samples.tsx";
import { FieldSamples, KeyboardSamples } from "./field-samples.tsx";
import { LatestSample } from "./latest-sample.tsx";
import { LeaveSample } from "./leave-sample.tsx";
import { MessageSamples } from "./message-samples.tsx";
import { CardSamples, FigureSamples, TableSamples } from "./table-samples.tsx";
import "./dev.css";

/** Every piece of the kit in every variant, to look at and to copy from. */
export function DevPage() {
  return (
    <main className="page dev">
      <PageHead title="Le kit" description="Chaque pièce de l’interface, dans chaque variante." />
      <FigureSamples />
      <div className="dev-columns">
        <div className="dev-stack">
          <ButtonSamples />
          <TableSamples />
          <DialogSamples />
        </div>
        <div className="dev-stack">
          <FieldSamples />
          <MessageSamples />
        </div>
      </div>
      <KeyboardSamples />
      <LatestSample />
      <LeaveSample />
      <CardSamples />
    </main>
  );
}
