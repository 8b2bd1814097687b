import { type RefObject, useCallback, useEffect, useEffectEvent, useState } from "react";
import { flushSync } from "react-dom";
import { useWindowEvent } from "../hooks/use-window-event.ts";
import { closeTouchKeyboardEvent, openTouchKeyboardEvent } from "../window-events.ts";
import {
  isEditableTouchTarget,
  isTouchKeyboardMode,
  isTouchTarget,
  isWritable,
  labelFromTarget,
  type TouchField,
  type TouchKeyboardMode,
  touchModeFromTarget,
} from "./field.ts";
import { afterPress, watchPresses } from "./press.ts";
import { selectNeutralValue } from "./writing.ts";

export interface OpenField {
  target: TouchField;
  mode: TouchKeyboardMode;
  label: string;
  /** Counts the openings: shift and symbols start anew at each. */
  opening: number;
}

interface Options {
  keyboard: RefObject<HTMLElement | null>;
  /** Serves only the fields inside this element. */
  scope?: RefObject<HTMLElement | null>;
  defaultLabel: string;
}

/**
 * Which field the touch keyboard writes into: follows focus, presses, and pages that open it themselves. It never
 * changes while a finger is down.
 */
export function useOpenField({ keyboard, scope, defaultLabel }: Options) {
  const [openField, setOpenField] = useState<OpenField | null>(null);
  const close = useCallback(() => setOpenField(null), []);
  const serves = useCallback((field: Node) => !scope || Boolean(scope.current?.contains(field)), [scope]);

  const openFor = useCallback(
    (target: TouchField, mode = touchModeFromTarget(target), label = labelFromTarget(target, defaultLabel)) => {
      if (!serves(target)) return;
      setOpenField((old) => ({ target, mode, label, opening: (old?.opening ?? 0) + 1 }));
      if (document.activeElement !== target) target.focus({ preventScroll: true });
      selectNeutralValue(target);
      if (scope) target.scrollIntoView({ block: "nearest" });
    },
    [defaultLabel, scope, serves],
  );

  useEffect(() => {
    const followFocus = () => {
      if (isEditableTouchTarget(document.activeElement)) openFor(document.activeElement);
    };
    // A dialog that a real key has opened, or a field that waits for the scanner: the keys would go on writing into the
    // field that was left.
    const closeForFieldLeft = () => {
      const focused = document.activeElement;
      const successor = isTouchTarget(focused) ? focused : focused?.closest(".modal");
      if (successor) setOpenField((old) => (old && successor.contains(old.target) ? old : null));
    };
    const followFocusAfterPress = ({ target }: FocusEvent) => {
      if (isEditableTouchTarget(target)) afterPress(followFocus);
      else afterPress(closeForFieldLeft);
    };
    const stopWatching = watchPresses((pressed) => {
      if (keyboard.current?.contains(pressed)) return;
      if (isEditableTouchTarget(pressed)) openFor(pressed);
      else if (!scope?.current?.contains(pressed)) setOpenField((old) => (old && staysFor(pressed, old) ? old : null));
    });
    document.addEventListener("focusin", followFocusAfterPress);
    followFocus();
    return () => {
      document.removeEventListener("focusin", followFocusAfterPress);
      stopWatching();
    };
  }, [openFor, keyboard, scope]);

  useWindowEvent(openTouchKeyboardEvent, (event) => {
    const { target, mode, label } = (event as CustomEvent).detail ?? {};
    if (!isTouchTarget(target) || !isWritable(target)) return;
    afterPress(() => openFor(target, isTouchKeyboardMode(mode) ? mode : undefined, label ?? undefined));
  });

  useWindowEvent(closeTouchKeyboardEvent, () => flushSync(close));

  const followChanges = useEffectEvent(() => {
    if (!openField) return;
    const { target } = openField;
    if (!serves(target) || !isEditableTouchTarget(target)) return close();
    const mode = touchModeFromTarget(target);
    const label = labelFromTarget(target, defaultLabel);
    if (mode !== openField.mode || label !== openField.label) setOpenField({ ...openField, mode, label });
  });
  useEffect(() => {
    if (!scope?.current) return;
    const watcher = new MutationObserver(() => followChanges());
    watcher.observe(scope.current, { subtree: true, childList: true, attributeFilter: watchedAttributes });
    return () => watcher.disconnect();
  }, [scope]);

  const isUsable = (field: TouchField) => field.isConnected && isWritable(field) && serves(field);
  return { openField, close, isUsable };
}

/** "+" is pressed again and again. It would move after the first time if the page got its room back. */
function staysFor(pressed: Node, { target }: OpenField): boolean {
  const stepper = pressed instanceof Element ? pressed.closest(".stepper") : null;
  // The next key would add to a number that "+" has just changed.
  return stepper !== null && !stepper.contains(target);
}

const watchedAttributes = [
  "disabled",
  "readonly",
  "data-touch-keyboard",
  "data-touch-label",
  "placeholder",
  "aria-label",
];
