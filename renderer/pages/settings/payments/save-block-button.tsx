/*
 * Saves one setting of the payments section by itself, and is off while the draft equals the saved
 * value.
 */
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

  const save = () =>
    editor.saveBlock({
      name,
      // Copies only the named setting from source and keeps the rest of target. Saving the quick
      // amounts therefore does not take along a pending change to the payment methods.
      part: (target, source) => ({ ...target, [name]: source[name] }),
      changes: (changed, before) => editor.validChanges("payments", changed, before),
      done: t("settings.page.saved", { section: title }),
    });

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
