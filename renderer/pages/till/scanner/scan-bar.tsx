/*
 * Draws the bar in which the till takes codes, with the strip below it that tells whether a scan
 * would arrive. A code comes in by one of three ways: typed into the field and ended by a key or
 * the form, caught outside the fields by the global capture, or sent as a stray scan event. All
 * three end in `submitScannerValue`, which works on the shared till. The strip reads its status
 * from the page's focus and the till's state, not from the bar.
 */
import { Keyboard, LayoutGrid, ScanBarcode, Search } from "lucide-react";
import { type KeyboardEvent, useRef } from "react";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useWindowEvent } from "../../../shell/hooks/use-window-event.ts";
import { Button, Input, submitOnly } from "../../../shell/kit/index.ts";
import {
  closeTouchKeyboardEvent,
  emitWindowEvent,
  openTouchKeyboardEvent,
  strayScanEvent,
} from "../../../shell/window-events.ts";
import { openProductCatalog } from "../catalog/catalog-actions.ts";
import { isScannerBlocked } from "../store/state.ts";
import { useTill, useTillValue } from "../store/use-till.ts";
import { reportMissedScan, submitScannerValue } from "./scan-actions.ts";
import styles from "./scan-bar.module.css";
import { focusScanField } from "./scanner-focus.ts";
import { decideScannerKey } from "./scanner-keys.ts";
import { useFocusAfterDialog, useGlobalCapture, useScannerStatus } from "./use-scanner.ts";

export function ScanBar() {
  const { t } = useI18n();
  const till = useTill();
  const { peripheralConfig, posProductTilesEnabled } = useTillValue((state) => state.settings);
  const { scanner } = peripheralConfig;
  // The field keeps its own text: it is empty for the next code at once, however long the page takes to be drawn.
  const field = useRef<HTMLInputElement>(null);
  // `scanner` is passed on as the object from the till's settings. The capture sets up its
  // listeners and its buffer anew when that object changes, so a copy made here on each render
  // would lose the keys of a half-typed code.
  useGlobalCapture(scanner);
  useFocusAfterDialog();
  // An article counts wherever the focus is, as in a note or an amount.
  useWindowEvent(strayScanEvent, (event) => {
    // The detail is a code or null. A code is taken even while the till is blocked, but null is
    // reported only while it is blocked.
    const { detail: code } = event as CustomEvent<string | null>;
    // What covers the till may be a cash panel, whose texts keep what is scanned into them.
    if (!scanner.enabled || (code === null && !isScannerBlocked(till.get()))) return;
    // This comes after the check above, so an event that is turned down keeps its default.
    event.preventDefault();
    // The keys that were to type a code would cover the article.
    if (document.activeElement === field.current) emitWindowEvent(closeTouchKeyboardEvent);
    if (code === null) reportMissedScan(till);
    else submitScannerValue(till, code);
  });

  // Both the form and `takeKey` lead here. The text is read from the element, since no React state
  // mirrors it, and a missing field counts as empty text.
  function submit() {
    // A code that was not taken stays in sight. The next one replaces it instead of being appended to it.
    if (!submitScannerValue(till, field.current?.value ?? "")) field.current?.select();
  }
  // With the scanner switched off, keys keep their usual effect in a form field, and the rules for
  // end keys don't apply.
  function takeKey(event: KeyboardEvent<HTMLInputElement>) {
    if (!scanner.enabled) return;
    const decision = decideScannerKey(event.nativeEvent, event.currentTarget.value, scanner.submitKey);
    // A submitting key must be stopped too. Otherwise Enter could also submit the form and send
    // the code twice, and Tab would move the focus on. With "TAB" as the submit key, Enter on
    // "618" is swallowed: it is stopped here and nothing is submitted.
    if (decision !== "pass") event.preventDefault();
    if (decision === "submit") submit();
  }
  // The field takes the focus before the keyboard is asked for. The stray scan handler above
  // closes the keyboard only while this field is the active element.
  function openTouchKeyboard() {
    field.current?.focus({ preventScroll: true });
    const label = t("sales.posUi.scanner.touchLabel");
    emitWindowEvent(openTouchKeyboardEvent, { target: field.current, mode: "code", label });
  }

  const large = { variant: "secondary", size: "lg" } as const;
  return (
    <>
      <form className={styles.bar} onSubmit={submitOnly(submit)}>
        <span className={styles.field}>
          <Input
            ref={field}
            size="lg"
            icon={ScanBarcode}
            placeholder={t("sales.scanPlaceholder")}
            aria-label={t("sales.posUi.scanner.touchLabel")}
            spellCheck={false}
            takesCodes={!scanner.enabled}
            autoFocus
            data-pos-scanner-input="true"
            data-touch-submit-on-close="true"
            onKeyDown={takeKey}
          />
        </span>
        <Button
          {...large}
          type="button"
          icon={Keyboard}
          title={t("sales.posUi.scanner.touchTitle")}
          aria-label={t("sales.posUi.scanner.touchAria")}
          onClick={openTouchKeyboard}
        />
        {posProductTilesEnabled && (
          <Button
            {...large}
            type="button"
            icon={LayoutGrid}
            title={t("sales.productCatalog")}
            onClick={() => openProductCatalog(till)}
          />
        )}
        <Button {...large} icon={Search} aria-label={t("common.actions.search")}>
          <span className={styles.wideOnly}>{t("common.actions.search")}</span>
        </Button>
      </form>
      <ScannerStatusStrip />
    </>
  );
}

/**
 * These are the ends of translation keys, and they mirror F2, F3, F6 and F9 in the table of
 * shortcuts. A shortcut added there shows no hint until it is listed here and has a text.
 */
const keyHints = ["f2", "f3", "f6", "f9"] as const;

/**
 * The status lives in this component, so a change of focus redraws the strip without the scan
 * field. The button for "needsFocus" takes the focus even from another field, though not while a
 * dialog is open.
 */
function ScannerStatusStrip() {
  const { t } = useI18n();
  const status = useScannerStatus();
  const notAdded = useTillValue((state) => state.notAdded);
  return (
    <div className={styles.strip}>
      <span role="status" className={styles.status} data-status={status}>
        {t(`sales.posUi.scanner.${status}`)}
      </span>
      {status === "needsFocus" && (
        <button
          type="button"
          className={styles.activate}
          onClick={() => focusScanField({ blocked: false, force: true })}
        >
          {t("sales.posUi.scanner.activate")}
        </button>
      )}
      {notAdded.length > 0 && (
        <>
          <b className="due">{t("sales.posUi.scanner.notAdded")}</b>
          <b className="due cut-start">
            <bdi>{notAdded.join(", ")}</bdi>
          </b>
        </>
      )}
      <span className={styles.hints}>
        {keyHints.map((key) => (
          <span key={key}>{t(`sales.posUi.scanner.${key}`)}</span>
        ))}
      </span>
    </div>
  );
}
