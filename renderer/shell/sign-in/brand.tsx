/*
 * Draws the head of a card: an icon in a mark, a name and a softer line below. The isTraining flag
 * alone decides which set of them is shown, and only training adds the badge at the end.
 */
import { GraduationCap, Store } from "lucide-react";
import type { Language } from "../../../shared/translations/index.ts";
import { useI18n } from "../contexts/i18n.tsx";

/**
 * The Record over Language makes a language without a line here a type error, so the lookup needs
 * no default.
 */
const subtitles: Readonly<Record<Language, string>> = {
  fr: "La caisse de votre magasin",
  en: "Your shop’s till",
  pt: "A caixa da sua loja",
};

/** Shows at a glance whether this is the production or the training profile. */
export function Brand({ isTraining }: { isTraining: boolean }) {
  const { t, language } = useI18n();
  // The capital letter matters: JSX would take a lower-case name for an HTML tag.
  const MarkIcon = isTraining ? GraduationCap : Store;
  return (
    <div className="brand">
      <span className="mark">
        <MarkIcon className="icon" />
      </span>
      <div>
        <h1>{t(isTraining ? "training.login.storeName" : "common.appName")}</h1>
        <span className="soft">{isTraining ? t("training.login.subtitle") : subtitles[language]}</span>
      </div>
      {isTraining && <span className="badge training push">{t("training.login.badge")}</span>}
    </div>
  );
}
