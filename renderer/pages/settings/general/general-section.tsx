/*
 * Shows the shop's identity, its currency and the card for the display language. The fields take
 * their values from the editor's draft and write changes back to it, either through `change` or
 * through the helpers for optional and receipt texts. The saved settings serve only to build the
 * list of currencies, which therefore doesn't shift while another currency is being tried.
 */
import { useMemo } from "react";
import { supportedCurrencyCodes } from "../../../../shared/settings/currencies.ts";
import { localeForLanguage } from "../../../../shared/translations/index.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Card, Field, Notice, SelectField, TextAreaField } from "../../../shell/kit/index.ts";
import { optionalTextField, receiptTextField, settingField } from "../setting-fields.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";
import { LanguageCard } from "./language-card.tsx";

/**
 * Shared by the identity fields. The currency asks for a permission of its own, so a user may be
 * able to edit one and not the other.
 */
const identity = "settings.general.identity.update";

export function GeneralSection({ editor }: { editor: SettingsEditor }) {
  const { t, language } = useI18n();
  const { draft, saved, change } = editor;
  // Typing in a field changes the draft and renders the section again. The options are kept until
  // the language or the saved currency changes.
  const currencies = useMemo(
    () => currencyOptions(localeForLanguage(language), saved.currency),
    [language, saved.currency],
  );
  return (
    <>
      <Card heading={t("settings.general.identityTitle")} description={t("settings.general.identityDescription")}>
        <div className="form-grid three">
          <Field
            label={t("settings.general.company")}
            maxLength={180}
            {...settingField(editor, {
              name: "companyName",
              permission: identity,
              value: draft.companyName,
              onValue: (companyName) => change({ companyName }),
            })}
          />
          <Field
            label={t("settings.general.phone")}
            type="tel"
            maxLength={80}
            {...optionalTextField(editor, "phone", identity)}
          />
          <Field
            label={t("settings.general.receiptEmail")}
            keyboard="email"
            maxLength={160}
            {...receiptTextField(editor, "email", identity)}
          />
          <Field
            label={t("settings.general.website")}
            maxLength={160}
            {...receiptTextField(editor, "website", identity)}
          />
          <Field
            label={t("settings.general.taxIdentifier")}
            maxLength={120}
            {...receiptTextField(editor, "taxIdentifier", identity)}
          />
          <SelectField
            label={t("settings.general.currency")}
            {...settingField(editor, {
              name: "currency",
              permission: "settings.general.currency.update",
              value: draft.currency,
              // This changes only the draft, so the previous currency stays in the list, which is
              // built from the saved one.
              onValue: (currency) => change({ currency }),
            })}
          >
            {currencies}
          </SelectField>
          <TextAreaField
            label={t("settings.general.address")}
            className="wide"
            maxLength={500}
            {...optionalTextField(editor, "address", identity)}
          />
        </div>
      </Card>
      <LanguageCard editor={editor} />
      <Notice tone="warning" title={t("settings.general.currencyNoticeTitle")}>
        {t("settings.general.currencyNoticeDescription")}
      </Notice>
    </>
  );
}

/** The saved currency is always listed: without its option the list would show another one as chosen. */
function currencyOptions(locale: string, savedCode: string) {
  // Gives the currencies' names in the language of the interface.
  const names = new Intl.DisplayNames(locale, { type: "currency" });
  // The set drops the saved code when it is supported anyway. With EUR and XOF supported, a saved
  // XOF gives EUR, XOF, and a saved ABC gives ABC, EUR, XOF. Sorting works on the new array and
  // leaves the shared list as it is.
  const codes = [...new Set([...supportedCurrencyCodes, savedCode])].sort();
  // An unsupported code stands in for its own name. `names.of` throws a RangeError for text that
  // isn't formed like a currency code, which would break the whole section.
  return codes.map((code) => (
    <option key={code} value={code}>
      {code} - {supportedCurrencyCodes.includes(code) ? names.of(code) : code}
    </option>
  ));
}
