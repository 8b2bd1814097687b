/*
 * Shows the fixed steps for setting up taxes as a numbered list, with all texts taken from the
 * translations.
 */
import type { Ref } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Card, Step } from "../../shell/kit/index.ts";
import styles from "./taxes.module.css";

/**
 * Each pair holds the keys of a title and its text. The position gives the number shown, and the
 * title key must be unique because it is also the list key.
 */
const steps = [
  ["taxes.guide.rates", "taxes.guide.ratesExample"],
  ["taxes.guide.categories", "taxes.guide.categoriesExample"],
  ["taxes.guide.assign", "taxes.guide.assignDescription"],
  ["taxes.guide.verify", "taxes.guide.verifyDescription"],
] as const;

/**
 * The ref reaches the card so that the page can scroll to it.
 */
export function TaxSetupGuide({ ref }: { ref: Ref<HTMLElement> }) {
  const { t } = useI18n();
  return (
    <Card ref={ref} heading={t("taxes.guide.title")} description={t("taxes.guide.description")}>
      <ol className={styles.guide}>
        {steps.map(([title, text], index) => (
          <li key={title}>
            <Step>{index + 1}</Step>
            <div>
              <b>{t(title)}</b>
              <p className="soft">{t(text)}</p>
            </div>
          </li>
        ))}
      </ol>
    </Card>
  );
}
