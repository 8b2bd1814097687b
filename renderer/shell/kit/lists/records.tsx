import { type ComponentProps, type ReactNode, useEffect, useRef } from "react";
import { classNames } from "../class-names.ts";
import { usePopupPlace } from "../dialogs/popup.tsx";
import type { PopupPlace } from "../dialogs/popup-place.ts";
import type { Icon } from "../icon.ts";
import type { Tone } from "../messages/badge.tsx";
import { Sign } from "../messages/notice.tsx";

interface RecordsProps extends ComponentProps<"ul"> {
  /** "columns" stands two to a row; "boxed" has a frame and scrolls by itself. */
  look?: "columns" | "boxed";
}

/** Rows of a few lines each, where a table has no room: `RecordRow` or `InlineRecord`. */
export function Records({ look, className, ...rest }: RecordsProps) {
  return <ul {...rest} className={classNames("records", look, className)} />;
}

interface RecordRowProps {
  /** Makes the whole row one button; it then holds no buttons of its own. */
  onPress?: () => void;
  /** The mouse has moved onto it. */
  onPoint?: () => void;
  /** The one that is open or chosen. */
  current?: boolean;
  disabled?: boolean;
  className?: string;
  children?: ReactNode;
}

/** Each child is a line: `b` for what the record is, `small` for what tells it from others. */
export function RecordRow({ onPress, onPoint, current, disabled, className, children }: RecordRowProps) {
  const look = { className: classNames("record", className), "aria-current": current || undefined };
  if (!onPress) return <li {...look}>{children}</li>;
  return (
    <li>
      <button {...look} type="button" disabled={disabled} onClick={() => onPress()} onMouseMove={onPoint}>
        {children}
      </button>
    </li>
  );
}

interface InlineRecordProps extends RecordRowProps {
  /** An image or icon before the name. */
  start?: ReactNode;
  name: ReactNode;
  detail?: ReactNode;
  /** Makes the whole row a check box. */
  check?: { checked: boolean; onCheck: (checked: boolean) => void };
}

/** A name over its detail, and the children at its right. */
export function InlineRecord({ start, name, detail, check, className, children, ...row }: InlineRecordProps) {
  const content = (
    <>
      {start}
      <span className="grow">
        <b className="cut" title={typeof name === "string" ? name : undefined}>
          {name}
        </b>
        {detail && <small className="cut">{detail}</small>}
      </span>
      {children}
    </>
  );
  if (!check) {
    return (
      <RecordRow {...row} className={classNames("inline", className)}>
        {content}
      </RecordRow>
    );
  }
  return (
    <li>
      <label className={classNames("record inline", className)}>
        <input
          type="checkbox"
          checked={check.checked}
          disabled={row.disabled}
          onChange={(event) => check.onCheck(event.target.checked)}
        />
        {content}
      </label>
    </li>
  );
}

interface FinderProps {
  /** Rows of `Records`; nothing while it is closed. */
  results: ReactNode;
  /** The focus has left the field and its results. */
  onLeave?: () => void;
  children: ReactNode;
}

/** A search field whose results float under it, or above it where they have more room, so that nothing else moves. */
export function Finder({ results, onLeave, children }: FinderProps) {
  const box = useRef<HTMLDivElement>(null);
  const place = usePopupPlace(box, Boolean(results));
  const list = useRef<HTMLUListElement>(null);
  const shownRow = useRef<Element>(null);
  useEffect(() => {
    const row = list.current?.querySelector("[aria-current]") ?? null;
    if (row !== shownRow.current) row?.scrollIntoView({ block: "nearest" });
    shownRow.current = row;
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for the focus leaving its children
    <div
      ref={box}
      className="finder"
      data-results-below
      onBlur={(event) => event.currentTarget.contains(event.relatedTarget) || onLeave?.()}
    >
      {children}
      {results && (
        // A press on a result leaves the focus, and with it the touch keyboard, where they are.
        <Records
          ref={list}
          look="boxed"
          className={classNames(place?.bottom !== undefined && "above")}
          style={place && { maxHeight: heightOverKeyboard(place) }}
          onMouseDown={(event) => event.preventDefault()}
        >
          {results}
        </Records>
      )}
    </div>
  );
}

/** The touch keyboard opens after the results, and takes a part of the room below. */
function heightOverKeyboard({ top, maxHeight }: PopupPlace): string {
  const covered = top === undefined ? "0px" : "var(--keyboard-height, 0px)";
  return `min(${maxHeight}px, 100vh - ${(top ?? 0) + 12}px - ${covered})`;
}

/** Remarks of several tones as one list of `Signal`, instead of a pile of notices. */
export function Signals({ children }: { children: ReactNode }) {
  return <ul className="signals">{children}</ul>;
}

interface SignalProps {
  tone?: Tone;
  icon?: Icon;
  eyebrow?: ReactNode;
  title: ReactNode;
  children?: ReactNode;
}

export function Signal({ tone, icon, eyebrow, title, children }: SignalProps) {
  return (
    <li>
      <Sign tone={tone} icon={icon} />
      <div>
        {eyebrow && <span className="eyebrow">{eyebrow}</span>}
        <b>{title}</b>
        {children && <p>{children}</p>}
      </div>
    </li>
  );
}
