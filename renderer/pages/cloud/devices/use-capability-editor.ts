/*
 * Keeps the state for changing the capabilities of one workstation: the current step, the
 * selection and a typed reason. The differences are computed again at each render from the stored
 * capabilities and the selection, and saving is offered only while there are some and no
 * restriction applies. Saving and changing step share one failure state, so moving to another step
 * clears the error of an earlier attempt.
 */
import { useState } from "react";
import { useToken } from "../../../shell/contexts/auth.tsx";
import { useAction } from "../../../shell/hooks/use-action.ts";
import { useFailure } from "../../../shell/hooks/use-failure.ts";
import { service } from "../../../shell/service.ts";
import type { Installation } from "../records.ts";
import { capabilityChanges, initialSelection, type Restriction } from "./capabilities.ts";

export type EditorStep = "details" | "edit" | "confirm";

export interface CapabilityEditorOptions {
  device: Installation;
  firstStep: EditorStep;
  restriction: Restriction;
  /** What the cloud lets this workstation grant. */
  grantable: readonly string[];
  onSaved: (changed: boolean) => void;
}

export type CapabilityEditor = ReturnType<typeof useCapabilityEditor>;

export function useCapabilityEditor({ device, firstStep, restriction, grantable, onSaved }: CapabilityEditorOptions) {
  const token = useToken();
  const failure = useFailure();
  const saving = useAction(failure);
  const [step, setStep] = useState(firstStep);
  const [selection, setSelection] = useState(() => initialSelection(device.capabilities));
  const [reason, setReason] = useState("");
  const changes = capabilityChanges(device.capabilities, selection);

  function goTo(next: EditorStep) {
    failure.report(null);
    setStep(next);
  }
  // Starts again from the stored capabilities, so choices left from an earlier visit to the step
  // are dropped. The typed reason stays.
  function beginEdit() {
    setSelection(initialSelection(device.capabilities));
    goTo("edit");
  }
  // Works on the latest selection rather than the rendered one, so that quick successive choices
  // don't overwrite each other.
  const choose = (value: string, isChosen: boolean) =>
    setSelection((now) => (isChosen ? [...now, value] : now.filter((other) => other !== value)));

  const save = () =>
    saving.run(async () => {
      const { changed } = await service.storeDevices.updateCapabilities({
        token,
        // The cloud's record, not the id that the installation has for itself.
        deviceId: device.id,
        capabilities: selection,
        // The cloud refuses the change if another administrator has made one meanwhile.
        expectedCapabilities: device.capabilities ?? [],
        reason: reason.trim() || undefined,
      });
      // A refused update throws before this line, so the caller hears only of updates that went
      // through.
      onSaved(changed);
    });

  return {
    device,
    restriction,
    grantable,
    step,
    goTo,
    beginEdit,
    selection,
    choose,
    reason,
    setReason,
    changes,
    canSave: changes.exist && restriction === null,
    save,
    isSaving: saving.isBusy,
    error: failure.text,
  } as const;
}
