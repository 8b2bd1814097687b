import { ArrowLeft } from "lucide-react";
import { useState } from "react";
import { useI18n } from "../../shell/contexts/i18n.tsx";
import { Button, PageHead } from "../../shell/kit/index.ts";
import { NotBuilt } from "../not-built/not-built-page.tsx";

interface CloudConsoleProps {
  /** False while another section is shown. */
  active: boolean;
  /** Absent when the user may open no other section. */
  onBack?: () => void;
}

/** The console is created when it is first shown, and then only hidden, so that its form and lists stay as they were. */
export function CloudSection({ active, onBack }: CloudConsoleProps) {
  const [wasOpened, setOpened] = useState(false);
  if (active && !wasOpened) setOpened(true);
  if (!wasOpened) return null;
  return (
    <div className="stack" hidden={!active}>
      <CloudConsole active={active} onBack={onBack} />
    </div>
  );
}

/** Stands for the cloud console until that is built. */
function CloudConsole({ onBack }: CloudConsoleProps) {
  const { t } = useI18n();
  return (
    <>
      <PageHead title={t("settings.sections.apiCloud.title")} description={t("settings.sections.apiCloud.description")}>
        {onBack && (
          <Button type="button" variant="ghost" icon={ArrowLeft} onClick={onBack}>
            {t("common.actions.back")}
          </Button>
        )}
      </PageHead>
      <NotBuilt />
    </>
  );
}
