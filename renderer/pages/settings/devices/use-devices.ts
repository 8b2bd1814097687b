/*
 * Lists the printers and runs the device tests for the settings page, which gets both in one
 * object. The printer and the drawer each have their own `useDeviceTest`, which tracks whether a
 * test is running and keeps its last text. Their test functions only return a verdict or throw,
 * and `run` turns either outcome into a diagnostic and a toast. The scanner is judged elsewhere,
 * so only its text is kept here.
 */
import { useEffect, useState } from "react";
import { useAuth, useToken } from "../../../shell/contexts/auth.tsx";
import { useI18n } from "../../../shell/contexts/i18n.tsx";
import { useRuntimeMode } from "../../../shell/contexts/runtime-mode.tsx";
import { type ToastTone, useToast } from "../../../shell/contexts/toast.tsx";
import { errorMessage, serviceSentence } from "../../../shell/errors.ts";
import { useBusy } from "../../../shell/hooks/use-busy.ts";
import { useLatest } from "../../../shell/hooks/use-latest.ts";
import { type ReplyOf, service } from "../../../shell/service.ts";
import { canAccessSettingsSection } from "../sections.ts";

/**
 * Taken from what the hook returns, so a change of that object reaches the components that are
 * typed by its members.
 */
export type Devices = ReturnType<typeof useDevices>;

interface Verdict {
  text: string;
  tone: ToastTone;
}

/**
 * The record must name each status of the reply, so a new status fails the type check until it has
 * a tone.
 */
const drawerTones: Record<ReplyOf<"cashDrawer:test">["status"], ToastTone> = {
  SENT: "good",
  FAILED: "bad",
  NOT_CONFIGURED: "neutral",
  SIMULATED: "neutral",
};

/** The system's printers and the last result of each test. They belong to the page, and outlast a change of section. */
export function useDevices() {
  const { t } = useI18n();
  const token = useToken();
  const { isTraining } = useRuntimeMode();
  const mayRead = canAccessSettingsSection(useAuth().can, "print");
  // A user without access to the print section gets no request, and the list falls back to an
  // empty one.
  const printers = useLatest(mayRead ? () => service.printer.list({ token }) : null, [token, mayRead], {
    ignoresNews: true,
  });
  const printerTest = useDeviceTest();
  const drawerTest = useDeviceTest();
  const [scannerDiagnostic, setScannerDiagnostic] = useState<string | null>(null);

  // `printerTest` is a new object on each render, while its `show` is a state setter that stays
  // the same. Depending on the setter keeps the effect from running each time.
  const showPrinterDiagnostic = printerTest.show;
  // A failed listing shows in the printer's diagnostic without a toast. The text stays when the
  // error clears, until a test replaces it.
  useEffect(() => {
    if (printers.error) showPrinterDiagnostic(errorMessage(printers.error));
  }, [printers.error, showPrinterDiagnostic]);

  async function printTestReceipt(): Promise<Verdict> {
    const { printerName, warningCode } = await service.printer.test({ token });
    // A warning is a normal reply and not an exception, so it has to be looked at before the text
    // that reports success.
    if (warningCode) return { text: t(`errors.${warningCode}`), tone: "neutral" };
    const printer = printerName ?? t("settings.devices.systemDefault");
    const text = t(`settings.devices.${isTraining ? "trainingPrinterTestSent" : "printerTestSent"}`, { printer });
    return { text, tone: "good" };
  }

  async function openDrawer(userPin: string): Promise<Verdict> {
    const { status, message } = await service.cashDrawer.test({ token, userPin });
    const summary = t(status === "FAILED" ? "cashDrawer.toasts.failed" : "cashDrawer.toasts.opened");
    return { text: serviceSentence(message, summary), tone: drawerTones[status] };
  }

  return {
    printers: printers.data ?? [],
    isListingPrinters: printers.isLoading,
    refreshPrinters: printers.reload,
    printerTest: { ...printerTest.state, run: () => printerTest.run(printTestReceipt) },
    drawerTest: { ...drawerTest.state, run: (pin: string) => drawerTest.run(() => openDrawer(pin)) },
    scannerTest: { diagnostic: scannerDiagnostic, show: setScannerDiagnostic },
  };
}

/** A test tells how it went twice: in a toast, and in a diagnostic that stays. */
function useDeviceTest() {
  const notify = useToast();
  const [isBusy, whileBusy] = useBusy();
  const [diagnostic, show] = useState<string | null>(null);

  const run = (test: () => Promise<Verdict>) =>
    whileBusy(async () => {
      // Cleared first, so that the last result isn't taken for that of the running test.
      show(null);
      // A rejection becomes a verdict with the tone "bad", so the two lines below report success
      // and failure alike.
      const { text, tone } = await test().catch((error): Verdict => ({ text: errorMessage(error), tone: "bad" }));
      show(text);
      notify(text, tone);
    });
  return { state: { isBusy, diagnostic }, show, run };
}
