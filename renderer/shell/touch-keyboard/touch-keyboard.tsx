/*
 * Shows the touch keyboard for the field that useOpenField reports, and nothing while there is
 * none. TouchKeyboard draws the frame and header; Keys turns the field's mode into rows and each
 * click into a change of the field through the functions of writing.ts. The field keeps the focus
 * throughout, so the buttons refuse mousedown and stay out of the tab order. Shift and symbols
 * live in Keys and last for one opening.
 */
import { Check, Delete, Keyboard, X } from "lucide-react";
import { type RefObject, useRef, useState } from "react";
import type { TouchKeyboardLayout } from "../../../shared/settings/settings.ts";
import { useI18n } from "../contexts/i18n.tsx";
import { Button } from "../kit/actions/button.tsx";
import { classNames } from "../kit/class-names.ts";
import { useLayer } from "../kit/dialogs/layers.ts";
import { alphaRows, isNumericMode, type Key, type KeyAction, numericRows } from "./keys.ts";
import { useFieldInSight } from "./use-field-in-sight.ts";
import { type OpenField, useOpenField } from "./use-open-field.ts";
import { clearTarget, removeBeforeCursor, replaceSelection } from "./writing.ts";

interface TouchKeyboardProps {
  layout?: TouchKeyboardLayout;
  /** "floating" serves the whole window from its bottom edge, "inline" stands beside the card it serves. */
  presentation?: "floating" | "inline";
  /**
   * Limits the keyboard to the fields inside this element. Without it, fields anywhere in the
   * window are served.
   */
  targetScopeRef?: RefObject<HTMLElement | null>;
}

export function TouchKeyboard({ layout = "QWERTY", presentation = "floating", targetScopeRef }: TouchKeyboardProps) {
  const { t } = useI18n();
  const box = useRef<HTMLDivElement>(null);
  const { openField, close, isUsable } = useOpenField({
    keyboard: box,
    scope: targetScopeRef,
    defaultLabel: t("touchKeyboard.defaultInput"),
  });
  useLayer("keyboard", presentation === "floating" && openField !== null, close);
  // Passing null switches the placing off: an inline keyboard stands in the layout of its card and
  // must not move the page.
  useFieldInSight(box, presentation === "floating" ? openField : null, close);
  // Stands below the hooks, since React needs the same hooks to run in every render.
  if (!openField) return null;

  // The opening is the React key of Keys, so each new opening remounts it with shift and symbols
  // off. A mere change of label or mode keeps the number, and with it the shift state.
  const { mode, label, opening } = openField;
  return (
    <div
      ref={box}
      role="dialog"
      aria-label={t("touchKeyboard.title")}
      data-presentation={presentation}
      className={classNames("keyboard", presentation, isNumericMode(mode) && "numbers")}
    >
      <header>
        <span className="row" title={t("touchKeyboard.title")}>
          <Keyboard className="icon" />
          <b className="cut">{label}</b>
        </span>
        <span className="small soft">
          {t(`touchKeyboard.modes.${mode}`)} ·&nbsp;{layout === "AZERTY" ? "AZERTY" : "QWERTY"}
        </span>
        <Button
          type="button"
          variant="ghost"
          icon={X}
          title={t("touchKeyboard.closeAria")}
          className="push"
          tabIndex={-1}
          onMouseDown={(event) => event.preventDefault()}
          onClick={close}
        />
      </header>
      <Keys
        key={opening}
        openField={openField}
        layout={layout}
        isUsable={isUsable}
        staysAfterSubmit={presentation === "inline"}
        onClose={close}
      />
    </div>
  );
}

interface KeysProps {
  openField: OpenField;
  layout: TouchKeyboardLayout;
  isUsable: (field: OpenField["target"]) => boolean;
  /** Beside a sign-in card: after a wrong PIN the keys are needed again, after the right one the card goes. */
  staysAfterSubmit: boolean;
  onClose: () => void;
}

function Keys({ openField: { target, mode }, layout, isUsable, staysAfterSubmit, onClose }: KeysProps) {
  const { t } = useI18n();
  const [shifted, setShifted] = useState(false);
  const [symbols, setSymbols] = useState(false);
  const labels = {
    clear: t("touchKeyboard.clear"),
    space: t("touchKeyboard.space"),
    shift: t("touchKeyboard.shift"),
    shiftActive: t("touchKeyboard.shiftActive"),
  };
  const rows = isNumericMode(mode) ? numericRows(mode, labels) : alphaRows(shifted, symbols, mode, layout, labels);

  // Turning shift or the page writes nothing, so the focus is given back here; the keys that write
  // do it in writing.ts.
  function change(page: () => void) {
    page();
    target.focus({ preventScroll: true });
  }
  const actions: Record<KeyAction, () => void> = {
    backspace: () => removeBeforeCursor(target),
    clear: () => clearTarget(target),
    shift: () => change(() => setShifted(!shifted)),
    symbols: () => change(() => setSymbols(true)),
    letters: () => change(() => setSymbols(false)),
    // A floating keyboard closes before the form is sent. Inline, it closes only when there is no
    // form to send, and the field then loses its focus.
    close() {
      const form = target.dataset.touchSubmitOnClose === "true" ? target.form : null;
      if (!form || !staysAfterSubmit) onClose();
      // As Enter does: where the form's own button is disabled, nothing happens.
      if (form) form.querySelector<HTMLButtonElement>("button:not([type=button])")?.click();
      else target.blur();
    },
  };

  // The field may have been removed, disabled or made read-only since the keyboard opened, so it
  // is checked at each press, and the keyboard closes instead of writing. Symbols leave shift as
  // it was: shift, "@" and back to letters still gives a capital.
  function press(key: Key) {
    if (!isUsable(target)) return onClose();
    if (key.action) return actions[key.action]();
    replaceSelection(target, key.value ?? "");
    // Shift is for one letter only.
    if (!symbols) setShifted(false);
  }

  // A row is known by its first key, so no two rows of a page may begin with the same one.
  return rows.map((row) => (
    <div key={row[0] && keyId(row[0])} className="keys">
      {row.map((key) => (
        <button
          key={keyId(key)}
          type="button"
          tabIndex={-1}
          className={classNames("key", ...keyClasses(key))}
          aria-label={key.action === "backspace" ? t("common.actions.delete") : key.label}
          aria-pressed={key.action === "shift" ? shifted : undefined}
          data-counts-presses
          // The field must keep the focus while keys are pressed.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => press(key)}
        >
          {keySymbol(key)}
        </button>
      ))}
    </div>
  ));
}

/**
 * The action comes first because the label of shift changes with its state. By label, React would
 * replace that button at each press.
 */
const keyId = (key: Key) => key.action ?? key.label;

/**
 * Examples: the space key gets "space" and "act", the closing key "wide" and "ok", a letter two
 * times false.
 */
function keyClasses(key: Key): (string | false)[] {
  const sizes = { lg: "wide", xl: "space" };
  const isSpecial = key.action !== undefined || key.value === " ";
  return [key.size ? sizes[key.size] : false, key.action === "close" ? "ok" : isSpecial && "act"];
}

function keySymbol(key: Key) {
  if (key.action === "close") return <Check className="icon" />;
  return key.action === "backspace" ? <Delete className="icon" /> : key.label;
}
