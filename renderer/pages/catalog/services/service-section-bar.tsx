/*
 * Renders a row of chips that filters services by section, with optional buttons to rename the
 * selected section and to add one. The parent owns the selection: it comes in as `selectedId`, and
 * a choice goes back through `onSelect`. The chips work with string values while a filter may be
 * null or undefined, so each chip carries both and the component translates in either direction.
 */
import { Pencil, Plus } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button, Chips } from "../../../shell/kit/index.ts";
import type { ServiceSection } from "./services-client.ts";
import type { SectionFilter } from "./use-services.ts";

interface ServiceSectionBarProps {
  sections: readonly ServiceSection[];
  selectedId: SectionFilter;
  onSelect: (sectionId: SectionFilter) => void;
  disabled?: boolean;
  onAdd?: () => void;
  onRename?: (section: ServiceSection) => void;
}

export function ServiceSectionBar(props: ServiceSectionBarProps) {
  const { sections, selectedId, onSelect, disabled, onAdd, onRename } = props;
  const { t } = useI18n();
  // Stays undefined while the "all" or "none" chip is chosen, which also keeps the rename button
  // away.
  const selected = sections.find(({ id }) => id === selectedId);
  // Strict comparison on `filter` keeps null and undefined apart: null lights up "none", undefined
  // "all".
  const chips = [
    { value: "all", filter: undefined, label: t("services.allSections") },
    { value: "none", filter: null, label: t("services.unsectioned") },
    ...sections.map(({ id, name, serviceCount }) => ({
      value: id,
      filter: id,
      title: name,
      label: (
        <>
          <span className="cut">{name}</span> <span className="small soft">{serviceCount}</span>
        </>
      ),
    })),
  ];
  return (
    <div className="row">
      <Chips
        label={t("services.sections")}
        choices={chips}
        value={chips.find(({ filter }) => filter === selectedId)?.value ?? ""}
        onValue={(value) => onSelect(chips.find((chip) => chip.value === value)?.filter)}
        disabled={disabled}
      />
      {onRename && selected && (
        <Button type="button" variant="secondary" icon={Pencil} disabled={disabled} onClick={() => onRename(selected)}>
          {t("services.renameSection")}
        </Button>
      )}
      {onAdd && (
        <Button type="button" variant="secondary" icon={Plus} disabled={disabled} onClick={onAdd}>
          {t("services.addSection")}
        </Button>
      )}
    </div>
  );
}
