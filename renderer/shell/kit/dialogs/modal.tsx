import { X } from "lucide-react";
import { type ComponentProps, type FormEvent, type ReactNode, useId, useRef } from "react";
import { createPortal } from "react-dom";
import { useI18n } from "../../contexts/i18n.tsx";
import { useDialogFocus } from "../../hooks/use-dialog-focus.ts";
import { Button } from "../actions/button.tsx";
import { classNames } from "../class-names.ts";
import type { Icon } from "../icon.ts";
import { ErrorLine } from "../messages/notice.tsx";
import { scrolledByKeys } from "../page/scrolled-by-keys.ts";
import { useIsLocked, useLayer } from "./layers.ts";

interface ModalProps extends Omit<ComponentProps<"div">, "title" | "onSubmit"> {
  open: boolean;
  /** What the act is a part of, over its title. */
  eyebrow?: ReactNode;
  title?: ReactNode;
  icon?: Icon;
  footer?: ReactNode;
  /** Why its last attempt failed. It stands over the buttons, in sight however long the body is. */
  error?: ReactNode;
  size?: "sm" | "md" | "lg" | "xl";
  closeLabel?: string;
  /** While it works: neither Escape nor a press outside nor the cross closes it. */
  closeDisabled?: boolean;
  /** False where a page keeps Escape for something else. */
  closesOnEscape?: boolean;
  /** False where a stray touch beside the dialog must not lose what was typed. */
  closesOnOutsidePress?: boolean;
  /** Selector of what gets the focus first; without it the first field that must be filled in. */
  firstFocus?: string;
  /** "panel" for the till's cash panels, which lie below dialogs. */
  layer?: "panel" | "dialog";
  /** Makes body and footer one form, so that Enter does what the main button says. */
  onSubmit?: () => void;
  /** Asks the owner to close it. */
  onClose: () => void;
}

export function Modal({ open, ...rest }: ModalProps) {
  // Drawn at the end of the page, where no scrolling area or card can clip it.
  return open ? createPortal(<OpenModal {...rest} />, document.body) : null;
}

function OpenModal({
  eyebrow,
  title,
  icon: TitleIcon,
  children,
  footer,
  error,
  size = "md",
  closeLabel,
  closeDisabled = false,
  closesOnEscape = true,
  closesOnOutsidePress = true,
  firstFocus,
  layer = "dialog",
  className,
  onSubmit,
  onClose,
  ...rest
}: Omit<ModalProps, "open">) {
  const { t } = useI18n();
  const titleId = useId();
  const box = useRef<HTMLDivElement>(null);
  const keepTabInside = useDialogFocus(box, firstFocus);
  const close = () => {
    if (!closeDisabled) onClose();
  };
  useLayer(layer, true, () => closesOnEscape && close());

  const content = (
    <>
      <div ref={scrolledByKeys} className="body">
        {children}
      </div>
      {footer && (
        <footer>
          <ErrorLine slim>{error}</ErrorLine>
          {footer}
        </footer>
      )}
    </>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press outside is a shortcut for the cross
    <div
      className={classNames("backdrop", layer)}
      inert={useIsLocked()}
      onMouseDown={(event) => closesOnOutsidePress && event.target === event.currentTarget && close()}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-labelledby={title && !rest["aria-label"] ? titleId : undefined}
        tabIndex={-1}
        {...rest}
        ref={box}
        className={classNames("modal", size, className)}
        onKeyDown={keepTabInside}
      >
        <header>
          <div>
            {eyebrow && <span className="eyebrow">{eyebrow}</span>}
            {title && (
              <h2 id={titleId} className="row">
                {TitleIcon && <TitleIcon className="icon" />}
                {title}
              </h2>
            )}
          </div>
          <Button
            type="button"
            variant="ghost"
            icon={X}
            title={closeLabel ?? t("common.actions.close")}
            className="modal-close-button"
            disabled={closeDisabled}
            onClick={onClose}
          />
        </header>
        {onSubmit ? <form onSubmit={submitOnly(onSubmit)}>{content}</form> : content}
      </div>
    </div>
  );
}

/** Sends a form of our own: neither the browser nor a form around it takes part. */
export function submitOnly(onSubmit: () => void) {
  return (event: FormEvent) => {
    event.preventDefault();
    event.stopPropagation();
    onSubmit();
  };
}
