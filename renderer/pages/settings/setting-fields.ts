// What ties a field to one setting of the draft. An emptied text field stores null.
import type { PermissionKey } from "../../../shared/access/permission-catalog.ts";
import type { ReceiptConfig } from "../../../shared/settings/receipt-config.ts";
import type { Translate } from "../../../shared/translations/index.ts";
import { storedWords } from "../../shell/stored-words.ts";
import { readWholeNumber } from "../../shell/typed-numbers.ts";
import { receiptPatch } from "./document-patches.ts";
import type { SettingsEditor } from "./use-settings-editor.ts";

interface Setting {
  /** Validation names the field by it. */
  name: string;
  permission: PermissionKey;
  value: string | null;
  onValue: (text: string) => void;
}

/**
 * Builds the props of one text control. The same name looks up the error and clears it, so it has
 * to match the field name that validation throws.
 */
export function settingField({ failure, isLocked }: SettingsEditor, { name, permission, value, onValue }: Setting) {
  return {
    name,
    value: storedWords(value ?? ""),
    error: failure.errorOf(name),
    disabled: isLocked(permission),
    onValue(text: string) {
      failure.unmark(name);
      onValue(text);
    },
  };
}

interface NumberSetting extends Pick<Setting, "name" | "permission"> {
  value: number;
  limits: { min: number; max: number };
  onValue: (value: number) => void;
}

/**
 * Keeps a text that isn't a whole number within the limits in `refusedTexts`, out of the draft.
 * With a draft of 5, typing "abc" leaves 5 in the draft, shows "abc" and blocks saving a section.
 */
export function wholeNumberField(editor: SettingsEditor, setting: NumberSetting, t: Translate) {
  const { name, permission, limits } = setting;
  function onValue(text: string) {
    const { value, fault } = readWholeNumber(text, { ...limits, invalid: t("validation.wholeNumberBetween", limits) });
    if (value === null) return editor.refuseText(name, { text, fault });
    // Without this the old refused text would still cover the accepted number and block the save.
    editor.refuseText(name);
    setting.onValue(value);
  }
  const value = editor.refusedTexts[name]?.text ?? String(setting.value);
  return settingField(editor, { name, permission, value, onValue });
}

export function optionalTextField(
  editor: SettingsEditor,
  name: "phone" | "address" | "logoPath" | "receiptFooterMessage",
  permission: PermissionKey,
) {
  // Only a text of length zero becomes null; a single space is passed on as typed.
  const onValue = (text: string) => editor.change({ [name]: text === "" ? null : text });
  return settingField(editor, { name, permission, value: editor.draft[name], onValue });
}

export function receiptTextField(
  editor: SettingsEditor,
  name: keyof ReceiptConfig["identity"],
  permission: PermissionKey,
) {
  // `change` merges top-level keys only, so a nested identity field can't be handed over alone;
  // `receiptPatch` gets the draft along with it.
  const onValue = (text: string) => editor.change(receiptPatch(editor.draft, { identity: { [name]: text } }));
  return settingField(editor, { name, permission, value: editor.draft.receiptConfig.identity[name], onValue });
}
