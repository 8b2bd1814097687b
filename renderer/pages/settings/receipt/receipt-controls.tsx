/*
 * Builds the props that bind receipt controls to one group of the draft's receipt document, and
 * draws a segmented choice with its label and error. Values are read from the draft at render
 * time, and a change goes back to the editor as a patch. One permission locks the whole group.
 */
import type { ComponentProps } from "react";
import type { PermissionKey } from "../../../../shared/access/permission-catalog.ts";
import type { ReceiptConfig } from "../../../../shared/settings/receipt-config.ts";
import { FieldLabel, Segmented } from "../../../shell/kit/index.ts";
import { receiptPatch } from "../document-patches.ts";
import type { SettingsEditor } from "../use-settings-editor.ts";

/** Ties controls to the members of one group of the receipt document: `<Check {...check("showSku")} />`. */
export function groupControls<Group extends keyof ReceiptConfig>(
  editor: SettingsEditor,
  group: Group,
  permission: PermissionKey,
) {
  type Name = keyof ReceiptConfig[Group];
  const values = editor.draft.receiptConfig[group];
  const disabled = editor.isLocked(permission);
  // For the group "appearance", `set("width")("58MM")` passes `{ appearance: { width: "58MM" } }`
  // to `receiptPatch`, together with the current draft.
  const set = (name: Name) => (value: unknown) =>
    editor.change(receiptPatch(editor.draft, { [group]: { [name]: value } }));
  return {
    choice: <Chosen extends Name & string>(name: Chosen) => ({
      name,
      value: values[name],
      error: editor.failure.errorOf(name),
      disabled,
      onValue: set(name),
    }),
    // The strict comparison gives the box a real boolean, because the type of a group's member may
    // be wider than that.
    check: (name: Name) => ({ checked: values[name] === true, disabled, onCheck: set(name) }),
  };
}

interface ReceiptChoiceProps<Value extends string> extends ComponentProps<typeof Segmented<Value>> {
  error: string | undefined;
}

/**
 * Takes `error` out of the props, so that it is shown below the control and not passed on to
 * `Segmented`.
 */
export function ReceiptChoice<Value extends string>({ error, ...props }: ReceiptChoiceProps<Value>) {
  return (
    <div className="field">
      <FieldLabel label={props.label} />
      <Segmented {...props} />
      {error && <small role="alert">{error}</small>}
    </div>
  );
}
