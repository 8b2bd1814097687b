import { type ComponentProps, type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { classNames } from "../class-names.ts";
import { useIsLocked, useLayer } from "./layers.ts";
import { type PopupPlace, placePopup } from "./popup-place.ts";

interface PopupProps extends ComponentProps<"div"> {
  open: boolean;
  /** What it belongs to and stands beside. */
  anchor: RefObject<HTMLElement | null>;
  /** Called by Escape, which also gives the focus back to the anchor, and by a press outside. */
  onClose: () => void;
}

/** A list, tree or menu that opens from a button and stands in front of everything around it. */
export function Popup({ open, ...rest }: PopupProps) {
  return open ? createPortal(<OpenPopup {...rest} />, document.body) : null;
}

/** Follows the anchor, while something is open beside it. */
export function usePopupPlace(anchor: RefObject<HTMLElement | null>, isOpen = true): PopupPlace | undefined {
  const [place, setPlace] = useState<PopupPlace>();
  useLayoutEffect(() => {
    if (!isOpen) return;
    const follow = () => {
      const viewport = { width: innerWidth, height: innerHeight };
      if (anchor.current) setPlace(placePopup(anchor.current.getBoundingClientRect(), viewport));
    };
    follow();
    addEventListener("resize", follow);
    addEventListener("scroll", follow, true);
    return () => {
      removeEventListener("resize", follow);
      removeEventListener("scroll", follow, true);
    };
  }, [anchor, isOpen]);
  return place;
}

function OpenPopup({ anchor, onClose, className, children, ...rest }: Omit<PopupProps, "open">) {
  const box = useRef<HTMLDivElement>(null);
  const place = usePopupPlace(anchor);
  const close = useEffectEvent(onClose);
  useLayer("popup", true, () => {
    onClose();
    anchor.current?.focus();
  });

  useLayoutEffect(() => {
    const closeOutside = (event: PointerEvent) => {
      const pressed = event.target as Element;
      const isOwn = [box, anchor].some((own) => own.current?.contains(pressed)) || pressed.closest(".keyboard");
      if (!isOwn) close();
    };
    document.addEventListener("pointerdown", closeOutside, true);
    return () => document.removeEventListener("pointerdown", closeOutside, true);
  }, [anchor]);

  return (
    <div
      {...rest}
      ref={box}
      className={classNames("popup", className)}
      style={place && { ...place, translate: aboveKeyboard(place) }}
      inert={useIsLocked()}
    >
      {/* Only once it has its place: what is in it may take the focus or scroll to the current choice. */}
      {place && children}
    </div>
  );
}

/** Under the touch keyboard nobody could press anything: it moves up as far as it has to. */
function aboveKeyboard({ top, bottom = 0, maxHeight }: PopupPlace): string {
  const start = top ?? innerHeight - bottom - maxHeight;
  const covered = `100vh - ${start + maxHeight}px - var(--keyboard-height, 0px)`;
  return `0 max(${12 - start}px, min(0px, ${covered}))`;
}
