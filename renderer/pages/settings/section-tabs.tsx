/*
 * Draws the settings sections as tabs with an icon, a translated label and a mark for unsaved
 * changes. The parent owns the open section and is told of a choice through `onSection`. An effect
 * puts the focus back on the cloud tab when the user returns from the console.
 */
import {
  Banknote,
  Cloud,
  CreditCard,
  Download,
  FileText,
  HardDrive,
  Monitor,
  Printer,
  Settings,
  SlidersHorizontal,
} from "lucide-react";
import { useEffect, useRef } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { type Icon, Tabs } from "../../shell/kit/index.ts";
import type { SectionId } from "./sections.ts";

/**
 * The `Record` type makes a section without an icon a type error.
 */
const icons: Record<SectionId, Icon> = {
  general: Settings,
  receipt: FileText,
  print: Printer,
  pos: Banknote,
  payments: CreditCard,
  interface: Monitor,
  backup: HardDrive,
  apiCloud: Cloud,
  updates: Download,
  advanced: SlidersHorizontal,
};

interface SectionTabsProps {
  sections: readonly SectionId[];
  section: SectionId;
  /** The user comes back from the cloud console, which took the place of the tabs. */
  focusesCloudTab: boolean;
  /**
   * Concerns the open section, the one tab that can carry the mark.
   */
  isDirty: boolean;
  disabled: boolean;
  onSection: (section: SectionId) => void;
}

export function SectionTabs({ sections, section, focusesCloudTab, isDirty, disabled, onSection }: SectionTabsProps) {
  const { t } = useI18n();
  const navigation = useRef<HTMLElement>(null);
  const cloudIndex = sections.indexOf("apiCloud");
  useEffect(() => {
    // Finds the tab by position, which relies on `Tabs` drawing one button per choice in the given
    // order. Without a cloud section the index is -1, the lookup gives undefined and no focus
    // moves.
    if (focusesCloudTab) navigation.current?.querySelectorAll("button")[cloudIndex]?.focus();
  }, [focusesCloudTab, cloudIndex]);

  const choices = sections.map((value) => {
    const label = t(`settings.sections.${value}.label`);
    const mark = isDirty && value === section ? t("common.status.unsavedChanges") : undefined;
    return { value, label, title: label, icon: icons[value], mark };
  });
  return (
    <nav ref={navigation}>
      <Tabs
        label={t("settings.page.tabsLabel")}
        choices={choices}
        value={section}
        disabled={disabled}
        onValue={onSection}
      />
    </nav>
  );
}
