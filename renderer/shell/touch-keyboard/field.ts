// What a text field tells the touch keyboard about itself.

const touchKeyboardModes = ["text", "numeric", "integer", "phone", "email", "code", "password"] as const;
/**
 * Derived from the list above, so a mode added there is known to the type and to the check at run
 * time.
 */
export type TouchKeyboardMode = (typeof touchKeyboardModes)[number];
export type TouchField = HTMLInputElement | HTMLTextAreaElement;

/**
 * Needed because a data attribute can hold any text, or be missing.
 */
export function isTouchKeyboardMode(value: unknown): value is TouchKeyboardMode {
  return touchKeyboardModes.some((mode) => mode === value);
}

/**
 * A field has to opt in by carrying the attribute. Even an empty value counts; "off" opts out.
 */
const touchKeyboardSelector = ["input", "textarea"]
  .map((tag) => `${tag}[data-touch-keyboard]:not([data-touch-keyboard="off"])`)
  .join(", ");

export function isTouchTarget(element: unknown): element is TouchField {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
}

export function isWritable(field: TouchField): boolean {
  return !field.disabled && !field.readOnly;
}

/** Whether the keyboard opens by itself on this element. */
export function isEditableTouchTarget(element: unknown): element is TouchField {
  return isTouchTarget(element) && isWritable(element) && element.matches(touchKeyboardSelector);
}

/**
 * The field's own attribute wins if it names a known mode, then the input type, then inputMode. So
 * type="number" with inputMode="numeric" gives "numeric", while a text input with that inputMode
 * gives "integer".
 */
export function touchModeFromTarget(field: TouchField): TouchKeyboardMode {
  const { touchKeyboard } = field.dataset;
  if (isTouchKeyboardMode(touchKeyboard)) return touchKeyboard;
  const modeOfType = modesByType[field.type];
  if (modeOfType && field instanceof HTMLInputElement) return modeOfType;
  if (field.inputMode === "numeric") return "integer";
  return field.inputMode === "decimal" ? "numeric" : "text";
}

const modesByType: Readonly<Record<string, TouchKeyboardMode>> = {
  email: "email",
  tel: "phone",
  number: "numeric",
  password: "password",
};

/** The title above the keys, so that a field behind the keyboard can still be identified. */
export function labelFromTarget(field: TouchField, defaultLabel: string): string {
  // An empty touch label or aria-label ends this chain, since ?? passes over null and undefined
  // only. The search then goes on with the label element, not with the placeholder.
  const ownLabel = field.dataset.touchLabel ?? field.getAttribute("aria-label") ?? field.placeholder;
  if (ownLabel) return ownLabel;
  const label = field.closest("label");
  // The first span is preferred, which leaves out other text in the label. Blank text falls
  // through to the default.
  const text = (label?.querySelector("span") ?? label)?.textContent?.trim();
  return text || defaultLabel;
}
