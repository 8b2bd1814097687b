import { Save } from "lucide-react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { Button } from "../../../shell/kit/index.ts";
import { isSameValue } from "../../../shell/same-value.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";

interface SaveBlockButtonProps {
  editor: SettingsEditor;
  /** The one setting that the block holds. */
  name: "paymentQuickAmountsCents" | "enabledPaymentMethods";
  /** Names the block in the toast. */
  title: string;
  disabled: boolean;
}

export function SaveBlockButton({ editor, name, title, disabled }: SaveBlockButtonProps) {
  const { t } = useI18n();
  const { draft, saved } = editor;

  async function save() {
    const settings = { [name]: draft[name] };
    if (!editor.validate("payments", { ...saved, ...settings })) return;
    await editor.saveBlock({
      name,
      settings,
      merge: (copy, reply) => ({ ...copy, [name]: reply[name] }),
      done: t("settings.page.saved", { section: title }),
    });
  }

  return (
    <Button
      type="button"
      size="sm"
      icon={Save}
      disabled={disabled || isSameValue(draft[name], saved[name])}
      loading={editor.saving === name}
      onClick={save}
    >
      {t("settings.payments.saveBlock")}
    </Button>
  );
}
