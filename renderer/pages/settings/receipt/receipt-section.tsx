/*
 * Lays out the receipt settings as a column of cards beside a live preview. The cards share one
 * editor: they read its draft and write changes back to it, and the preview is drawn from the same
 * draft, so an edit shows there before it is saved. The saved logo path is passed along
 * separately, because whether a logo can be previewed depends on both the draft and the saved
 * path. Appearance, content and code cards get their bindings from `groupControls`, while the logo
 * and message fields use the text-field helpers.
 */
import { RotateCcw } from "lucide-react";
import { useState } from "react";
import { previewLogoSrc, storeLogoAddress } from "../../../../shared/printing/receipt-logo.ts";
import type { ReceiptConfig } from "../../../../shared/settings/receipt-config.ts";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useToast } from "../../../shell/contexts/toast.tsx";
import { Button, Card, Check, classNames, Field, TextAreaField } from "../../../shell/kit/index.ts";
import { receiptDefaultsPatch } from "../document-patches.ts";
import { optionalTextField, receiptTextField } from "../setting-fields.ts";
import settingsStyles from "../settings.module.css";
import { StatusTile } from "../status-tile.tsx";
import type { SettingsEditor } from "../use-settings-editor.ts";
import styles from "./receipt.module.css";
import { groupControls, ReceiptChoice } from "./receipt-controls.tsx";
import { ReceiptPreview } from "./receipt-preview.tsx";

/**
 * Each card takes the whole editor, since it needs the draft, the locks and the errors together.
 */
interface CardProps {
  editor: SettingsEditor;
}

export function ReceiptSection({ editor }: CardProps) {
  return (
    <div className={classNames("with-aside", styles.columns)}>
      <div className="stack">
        <AppearanceCard editor={editor} />
        <LogoCard editor={editor} />
        <ContentCard editor={editor} />
        <MessagesCard editor={editor} />
        <ScannableCodeCard editor={editor} />
      </div>
      <ReceiptPreview settings={editor.draft} savedLogoPath={editor.saved.logoPath} />
    </div>
  );
}

function AppearanceCard({ editor }: CardProps) {
  const { t } = useI18n();
  const notify = useToast();
  const { choice, check } = groupControls(editor, "appearance", "settings.receipt.appearance.update");
  // Worked out again from the draft at each render. When it yields nothing, the reset button is
  // disabled; the button also waits while a save is running, so that the draft is not replaced
  // under it.
  const defaults = receiptDefaultsPatch(editor.draft, editor.canEdit);

  function resetToDefaults() {
    if (defaults) editor.change(defaults);
    editor.failure.report(null);
    notify(t("settings.receipt.resetToast"));
  }

  return (
    <Card
      heading={t("settings.receipt.appearanceTitle")}
      description={t("settings.receipt.appearanceDescription")}
      actions={
        <Button
          type="button"
          variant="secondary"
          size="sm"
          icon={RotateCcw}
          disabled={!defaults || editor.saving !== null}
          onClick={resetToDefaults}
        >
          {t("settings.receipt.defaults")}
        </Button>
      }
    >
      <div className={styles.appearance}>
        <ReceiptChoice
          label={t("settings.receipt.width")}
          choices={[
            { value: "80MM", label: "80 mm" },
            { value: "58MM", label: "58 mm" },
            { value: "A4_COMPACT", label: t("settings.receipt.options.a4Compact") },
            { value: "AUTO", label: t("settings.receipt.options.auto") },
          ]}
          {...choice("width")}
        />
        <ReceiptChoice
          label={t("settings.receipt.fontSize")}
          choices={[
            { value: "SMALL", label: t("settings.receipt.options.small") },
            { value: "NORMAL", label: t("settings.receipt.options.normal") },
            { value: "LARGE", label: t("settings.receipt.options.large") },
          ]}
          {...choice("fontSize")}
        />
        <ReceiptChoice
          label={t("settings.receipt.density")}
          choices={[
            { value: "COMPACT", label: t("settings.receipt.options.compact") },
            { value: "COMFORTABLE", label: t("settings.receipt.options.comfortable") },
          ]}
          {...choice("density")}
        />
        <ReceiptChoice
          label={t("settings.receipt.storeName")}
          choices={[
            { value: "CENTER", label: t("settings.receipt.options.centered") },
            { value: "LEFT", label: t("settings.receipt.options.left") },
          ]}
          {...choice("storeNameAlignment")}
        />
        <Check label={t("settings.receipt.separators")} {...check("showSeparators")} />
        <Check label={t("settings.receipt.poweredBy")} {...check("showPoweredBy")} />
      </div>
    </Card>
  );
}

/**
 * Offers the logo path with a button that empties it, and tells what became of the logo. An empty
 * path gives "logoNone", a path without a preview address gives "logoUnsaved", and otherwise
 * `LogoCheck` finds out by loading it. The check is keyed by the path, so a new path mounts a new
 * check; without the key, the state and address of the previous logo would remain.
 */
function LogoCard({ editor }: CardProps) {
  const { t } = useI18n();
  const path = optionalTextField(editor, "logoPath", "settings.receipt.logo.update");
  // Needs both paths, as the preview address depends on how the draft's path relates to the saved
  // one. A falsy result means that there is no picture to try yet.
  const source = previewLogoSrc(editor.draft.logoPath, editor.saved.logoPath);
  return (
    <Card
      heading={t("settings.receipt.logoTitle")}
      description={t("settings.receipt.logoDescription")}
      actions={
        <Button
          type="button"
          variant="secondary"
          size="sm"
          disabled={path.disabled || path.value === ""}
          onClick={() => path.onValue("")}
        >
          {t("common.actions.remove")}
        </Button>
      }
    >
      <div className="stack">
        <Field
          label={t("settings.receipt.logoPath")}
          hint={t("settings.receipt.logoPreviewHint")}
          placeholder="C:\OrvelaPOS\assets\logo.png"
          {...path}
        />
        {source ? (
          <LogoCheck key={path.value} source={source} />
        ) : (
          <LogoStatus state={path.value === "" ? "logoNone" : "logoUnsaved"} />
        )}
      </div>
    </Card>
  );
}

/** Loads the logo to see whether the receipt has it: it leaves out a file that is missing, too large or no image. */
function LogoCheck({ source }: { source: string }) {
  // Stays undefined until the image has either loaded or failed, and `LogoStatus` shows "-" for
  // that time.
  const [state, setState] = useState<"logoActive" | "logoUnusable">();
  // The store logo keeps one address even when its file changes, so the time is appended to stop
  // the browser from reusing a cached picture: at 1700000000000 the address ends in those digits.
  // The state initializer runs once per mount; computing the address in the render would load the
  // image again each time. Other sources are used as they are.
  const [address] = useState(() => (source === storeLogoAddress ? `${source}${Date.now()}` : source));
  // The image is there for its load and error events alone. A `hidden` image is still fetched, as
  // long as it is not loaded lazily.
  return (
    <>
      <img hidden src={address} alt="" onLoad={() => setState("logoActive")} onError={() => setState("logoUnusable")} />
      <LogoStatus state={state} />
    </>
  );
}

/**
 * The state names double as translation keys, so "logoNone" shows the text of
 * `settings.receipt.logoNone`. A new state therefore needs a label of the same name.
 */
function LogoStatus({ state }: { state?: "logoActive" | "logoUnusable" | "logoUnsaved" | "logoNone" | undefined }) {
  const { t } = useI18n();
  return (
    <StatusTile label={t("settings.receipt.v1Availability")} state={state ? t(`settings.receipt.${state}`) : "-"}>
      {t("settings.receipt.logoUsage")}
    </StatusTile>
  );
}

/**
 * Draws one box for each member of the content group instead of listing them by hand. A member
 * added to the document appears here by itself, but it needs a label under `settings.receipt` with
 * its own name.
 */
function ContentCard({ editor }: CardProps) {
  const { t } = useI18n();
  const { check } = groupControls(editor, "content", "settings.receipt.content.update");
  // `Object.keys` is typed as plain strings, so the cast restores the member names that `check`
  // and the label keys require. The boxes follow the order of the keys in the document.
  const names = Object.keys(editor.draft.receiptConfig.content) as (keyof ReceiptConfig["content"])[];
  return (
    <Card heading={t("settings.receipt.contentTitle")} description={t("settings.receipt.contentDescription")}>
      <div className={settingsStyles.checks}>
        {names.map((name) => (
          <Check key={name} label={t(`settings.receipt.${name}`)} {...check(name)} />
        ))}
      </div>
    </Card>
  );
}

/**
 * The three messages look alike but are stored in two places: the header and thank-you messages
 * belong to the receipt document, and the footer is a settings field of its own. That is why the
 * footer uses another helper.
 */
function MessagesCard({ editor }: CardProps) {
  const { t } = useI18n();
  // One permission covers all three fields, so they are locked and unlocked together.
  const permission = "settings.receipt.messages.update";
  return (
    <Card heading={t("settings.receipt.messagesTitle")} description={t("settings.receipt.messagesDescription")}>
      <div className="stack">
        <TextAreaField
          label={t("settings.receipt.headerMessage")}
          maxLength={500}
          {...receiptTextField(editor, "headerMessage", permission)}
        />
        <Field
          label={t("settings.receipt.thankYouMessage")}
          maxLength={180}
          {...receiptTextField(editor, "thankYouMessage", permission)}
        />
        <TextAreaField
          label={t("settings.receipt.footerMessage")}
          maxLength={500}
          {...optionalTextField(editor, "receiptFooterMessage", permission)}
        />
      </div>
    </Card>
  );
}

/**
 * Chooses the code printed on the receipt and, when there is one, its place, size and text. QR is
 * listed but disabled, with a title that gives the reason.
 */
function ScannableCodeCard({ editor }: CardProps) {
  const { t } = useI18n();
  const { choice, check } = groupControls(editor, "scannableCode", "settings.receipt.scannable_code.update");
  // With "NONE" the detail controls are taken away, not reset: picking it sets `type` alone, so
  // this card does not clear position, size or `showText` itself.
  const hasCode = editor.draft.receiptConfig.scannableCode.type !== "NONE";
  return (
    <Card heading={t("settings.receipt.scannableTitle")} description={t("settings.receipt.scannableDescription")}>
      <div className="stack">
        <div className={styles.choices}>
          <ReceiptChoice
            label={t("settings.receipt.type")}
            choices={[
              { value: "BARCODE", label: t("settings.receipt.options.barcode") },
              { value: "NONE", label: t("settings.receipt.options.none") },
              { value: "QR", label: "QR", disabled: true, title: t("settings.receipt.options.qrUnavailable") },
            ]}
            {...choice("type")}
          />
          {hasCode && (
            <>
              <ReceiptChoice
                label={t("settings.receipt.position")}
                choices={[
                  { value: "BOTTOM", label: t("settings.receipt.options.bottom") },
                  { value: "TOP", label: t("settings.receipt.options.top") },
                ]}
                {...choice("position")}
              />
              <ReceiptChoice
                label={t("settings.receipt.size")}
                choices={[
                  { value: "NORMAL", label: t("settings.receipt.options.normal") },
                  { value: "LARGE", label: t("settings.receipt.options.large") },
                ]}
                {...choice("size")}
              />
            </>
          )}
        </div>
        {hasCode && (
          <Check
            label={t("settings.receipt.numberUnderCode")}
            hint={t("settings.receipt.numberUnderCodeDescription")}
            {...check("showText")}
          />
        )}
      </div>
    </Card>
  );
}
