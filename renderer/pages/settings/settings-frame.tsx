/*
 * Draws the settings page once the settings are loaded: heading, tabs, the current section, the
 * save bar and the currency question. One editor holds the draft and the saved copy, and the
 * sections that edit settings read and change them through it. The section on show comes from
 * `visit`, which is checked on each render against those the user may open. From the difference
 * between draft and saved copy follow the badges, the buttons of the bar and the question asked
 * before changes are dropped.
 */
import { Save } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { SettingsDetail } from "../../../shared/settings/settings.ts";
import { useAuth } from "../../shell/contexts/auth.tsx";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import type { Failure } from "../../shell/hooks/use-failure.ts";
import { unsavedChangesQuestion, useLeaveGuard } from "../../shell/hooks/use-leave-guard.ts";
import { ActionBar, ask, Badge, Button, ErrorLine, Notice, PageHead } from "../../shell/kit/index.ts";
import { AdvancedSection } from "./advanced-section.tsx";
import { BackupSection } from "./backup-section.tsx";
import { CloudSection } from "./cloud-section.tsx";
import { DevicesSection } from "./devices/devices-section.tsx";
import type { Devices } from "./devices/use-devices.ts";
import { CurrencyDialog } from "./general/currency-dialog.tsx";
import { GeneralSection } from "./general/general-section.tsx";
import { InterfaceSection } from "./interface-section.tsx";
import { PaymentsSection } from "./payments/payments-section.tsx";
import { PosSection } from "./pos-section.tsx";
import { ReceiptSection } from "./receipt/receipt-section.tsx";
import { isSectionDirty } from "./section-changes.ts";
import { SectionTabs } from "./section-tabs.tsx";
import { canEditSection, hasSectionSave, isReadOnlySection, type SectionId } from "./sections.ts";
import { UpdatesSection } from "./updates/updates-section.tsx";
import type { Updates } from "./updates/use-updates.ts";
import { useSettingsEditor } from "./use-settings-editor.ts";

interface SettingsFrameProps {
  loaded: SettingsDetail;
  onSaved: (settings: SettingsDetail) => void;
  /** Those that the user may open. */
  sections: readonly [SectionId, ...SectionId[]];
  failure: Failure;
  updates: Updates;
  devices: Devices;
}

/** Shows one section at a time, and saves or drops its changes before another one opens. */
export function SettingsFrame({ loaded, onSaved, sections, failure, updates, devices }: SettingsFrameProps) {
  const { t } = useI18n();
  const { can } = useAuth();
  const editor = useSettingsEditor(loaded, failure, onSaved);
  // `from` is the section that was left last. It gives the way back from the cloud console and
  // tells the tabs when to focus the cloud tab.
  const [visit, setVisit] = useState<{ section: SectionId; from?: SectionId }>({ section: sections[0] });
  const [asksAboutCurrency, setAsksAboutCurrency] = useState(false);

  // The open section can drop out of the list when the user's permissions change. With `visit` at
  // print and only general left, general is shown.
  const section = sections.includes(visit.section) ? visit.section : sections[0];
  const isCloud = section === "apiCloud";
  const isEditable = canEditSection(can, section);
  const hasRefusedTexts = Object.keys(editor.refusedTexts).length > 0;
  // A refused text never reaches the draft, so comparing draft and saved copy can't find it.
  // Without the first test, a field holding "abc" would leave Save and Cancel disabled, and the
  // text would be dropped without a question. A section the user can't edit never counts as dirty.
  const isDirty = isEditable && (hasRefusedTexts || isSectionDirty(editor.draft, editor.saved, section));
  const isSaving = editor.saving !== null;
  // Prefers the section visited before the console, then the first other one: with apiCloud and
  // updates open and nothing visited before, it is updates. It stays undefined when the console is
  // the only section, and then no way back is passed on.
  const backFromCloud = [visit.from, ...sections].find((id) => id && id !== "apiCloud" && sections.includes(id));

  const leaveQuestion = unsavedChangesQuestion(t);
  // A language on trial is tested separately, because `isDirty` covers only the section on show.
  useLeaveGuard(isDirty || editor.language.isPending, leaveQuestion);

  // The question comes first, so that a refusal leaves the draft and the section as they were.
  // `cancel` then acts on the section being left, and it runs even when nothing is dirty, which
  // clears that section's failure message before the next one opens.
  async function changeSection(target: SectionId) {
    if (target === section || (isDirty && !(await ask(leaveQuestion)))) return;
    editor.cancel(section);
    setVisit({ section: target, from: section });
  }

  // Only a changed currency in the general section has to be confirmed. It is validated before the
  // dialog opens, so that nobody confirms changes that can't be saved; `saveSection` validates
  // again when it runs.
  function save() {
    if (editor.draft.currency === editor.saved.currency || section !== "general") void editor.saveSection(section);
    else if (editor.validate(section)) setAsksAboutCurrency(true);
  }

  // Only the entry of the current section is rendered, so a section's local state is lost when
  // another opens; whatever must last belongs in the editor or the page. The `Record` type demands
  // an entry for each new section id.
  const contents: Record<SectionId, ReactNode> = {
    general: <GeneralSection editor={editor} />,
    receipt: <ReceiptSection editor={editor} />,
    print: <DevicesSection editor={editor} devices={devices} isDirty={isDirty} />,
    pos: <PosSection editor={editor} />,
    payments: <PaymentsSection editor={editor} />,
    interface: <InterfaceSection editor={editor} />,
    backup: <BackupSection editor={editor} />,
    // The console stands below, where it keeps its state while another section is shown.
    apiCloud: null,
    updates: <UpdatesSection updates={updates} />,
    advanced: <AdvancedSection failure={failure} />,
  };
  const badge = (unsaved: string) => (
    <Badge tone={isDirty ? "warning" : "neutral"} className="push">
      {isDirty ? unsaved : t("common.status.upToDate")}
    </Badge>
  );

  return (
    <main className="page">
      {!isCloud && (
        <PageHead
          eyebrow={t("settings.page.eyebrow")}
          title={t("settings.page.title")}
          description={t("settings.page.description")}
        >
          {badge(t("common.status.unsavedChanges"))}
        </PageHead>
      )}
      <ErrorLine>{failure.text}</ErrorLine>
      {!isCloud && (
        <>
          <SectionTabs
            sections={sections}
            section={section}
            focusesCloudTab={visit.from === "apiCloud"}
            isDirty={isDirty}
            disabled={isSaving}
            onSection={changeSection}
          />
          <header className="section-head">
            <div>
              <h2>{t(`settings.sections.${section}.title`)}</h2>
              <p className="small soft">{t(`settings.sections.${section}.description`)}</p>
            </div>
            {badge(t("common.status.unsaved"))}
          </header>
          {isReadOnlySection(can, section) && (
            <Notice tone="warning" title={t("common.readOnly")}>
              {t("settings.page.readOnlyDescription")}
            </Notice>
          )}
          {contents[section]}
        </>
      )}
      {sections.includes("apiCloud") && (
        <CloudSection active={isCloud} onBack={backFromCloud && (() => changeSection(backFromCloud))} />
      )}
      {hasSectionSave(section) && (
        <ActionBar
          title={t(isDirty ? "common.status.unsavedChanges" : "settings.page.currentSection")}
          detail={t(isEditable ? `settings.sections.${section}.label` : "common.readOnly")}
        >
          <Button type="button" variant="ghost" disabled={!isDirty || isSaving} onClick={() => editor.cancel(section)}>
            {t("common.actions.cancel")}
          </Button>
          <Button type="button" icon={Save} disabled={!isDirty} loading={isSaving} onClick={save}>
            {t("common.actions.saveSection")}
          </Button>
        </ActionBar>
      )}
      {asksAboutCurrency && (
        <CurrencyDialog
          current={editor.saved.currency}
          next={editor.draft.currency}
          onConfirm={() => editor.saveSection("general")}
          onClose={() => setAsksAboutCurrency(false)}
        />
      )}
    </main>
  );
}
