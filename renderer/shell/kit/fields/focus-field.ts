/** A control together with its label, hint and error. */
export function fieldFrame(control: Element): Element {
  return control.closest(".field") ?? control;
}

/** The browser would scroll only the control into view, and leave its error below the edge. */
export function focusField(control: HTMLElement): void {
  control.focus({ preventScroll: true });
  fieldFrame(control).scrollIntoView({ block: "nearest" });
}
