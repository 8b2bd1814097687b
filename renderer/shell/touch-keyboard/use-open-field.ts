import { type RefObject, useCallback, useEffect, useEffectEvent, useRef, useState } from "react";
import { useWindowEvent } from "../hooks/use-window-event.ts";
import { openTouchKeyboardEvent } from "../window-events.ts";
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
import { selectNeutralValue } from "./writing.ts";

export interface OpenField {
  target: TouchField;
  mode: TouchKeyboardMode;
  label: string;
  /** Counts the openings: shift and symbols start anew at each. */
  opening: number;
}

interface Options {
  presentation: "floating" | "inline";
  keyboard: RefObject<HTMLElement | null>;
  /** Serves only the fields inside this element. */
  scope?: RefObject<HTMLElement | null>;
  defaultLabel: string;
}

/** Which field the touch keyboard writes into: follows focus, presses, and pages that open it themselves. */
export function useOpenField({ presentation, keyboard, scope, defaultLabel }: Options) {
  const [openField, setOpenField] = useState<OpenField | null>(null);
  const scrolling = useRef<ReturnType<typeof setTimeout>>(undefined);
  const close = useCallback(() => setOpenField(null), []);
  const serves = useCallback((field: Node) => !scope || Boolean(scope.current?.contains(field)), [scope]);

  const openFor = useCallback(
    (target: TouchField, mode = touchModeFromTarget(target), label = labelFromTarget(target, defaultLabel)) => {
      if (!serves(target)) return;
      setOpenField((old) => ({ target, mode, label, opening: (old?.opening ?? 0) + 1 }));
      if (document.activeElement !== target) target.focus({ preventScroll: true });
      selectNeutralValue(target);
      clearTimeout(scrolling.current);
      scrolling.current = setTimeout(() => {
        if (!target.isConnected || !serves(target)) return;
        if (presentation === "inline") return target.scrollIntoView({ block: "nearest", behavior: "instant" });
        target.scrollIntoView({ block: "center", behavior: "smooth" });
        // A dialog has by then made room for the keyboard and may hide the field again.
        scrolling.current = setTimeout(() => target.scrollIntoView({ block: "nearest", behavior: "smooth" }), 500);
      }, 40);
    },
    [defaultLabel, presentation, serves],
  );

  useEffect(() => {
    const followFocus = (event: FocusEvent) => {
      if (isEditableTouchTarget(event.target)) openFor(event.target);
    };
    const followPress = (event: PointerEvent) => {
      const pressed = event.target as Node;
      if (keyboard.current?.contains(pressed)) return;
      if (isEditableTouchTarget(pressed)) openFor(pressed);
      else if (!scope?.current?.contains(pressed)) close();
    };
    document.addEventListener("focusin", followFocus);
    document.addEventListener("pointerdown", followPress, true);
    if (isEditableTouchTarget(document.activeElement)) openFor(document.activeElement);
    return () => {
      document.removeEventListener("focusin", followFocus);
      document.removeEventListener("pointerdown", followPress, true);
      clearTimeout(scrolling.current);
    };
  }, [openFor, close, keyboard, scope]);

  useWindowEvent(openTouchKeyboardEvent, (event) => {
    const { target, mode, label } = (event as CustomEvent).detail ?? {};
    if (!isTouchTarget(target) || !isWritable(target)) return;
    openFor(target, isTouchKeyboardMode(mode) ? mode : undefined, label ?? undefined);
  });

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

const watchedAttributes = [
  "disabled",
  "readonly",
  "data-touch-keyboard",
  "data-touch-label",
  "placeholder",
  "aria-label",
];
