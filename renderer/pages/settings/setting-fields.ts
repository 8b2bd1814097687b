// What ties a text field to one setting of the draft. An emptied field stores null.
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import type { ReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import { receiptPatch } from "./document-patches.ts";
import type { SettingsEditor } from "./use-settings-editor.ts";

interface Setting {
  /** Validation names the field by it. */
  name: string;
  permission: PermissionKey;
  value: string | null;
  onValue: (text: string) => void;
}

export function settingField({ failure, isLocked }: SettingsEditor, { name, permission, value, onValue }: Setting) {
  return {
    name,
    value: value ?? "",
    error: failure.errorOf(name),
    disabled: isLocked(permission),
    onValue(text: string) {
      failure.unmark(name);
      onValue(text);
    },
  };
}

export function optionalTextField(
  editor: SettingsEditor,
  name: "phone" | "address" | "logoPath" | "receiptFooterMessage",
  permission: PermissionKey,
) {
  const onValue = (text: string) => editor.change({ [name]: text === "" ? null : text });
  return settingField(editor, { name, permission, value: editor.draft[name], onValue });
}

export function receiptTextField(
  editor: SettingsEditor,
  name: keyof ReceiptConfig["identity"],
  permission: PermissionKey,
) {
  const onValue = (text: string) => editor.change(receiptPatch(editor.draft, { identity: { [name]: text } }));
  return settingField(editor, { name, permission, value: editor.draft.receiptConfig.identity[name], onValue });
}
