// The three ways to open the drawer: by hand, after a cash sale, and as a test of the hardware.
import { z } from "zod";
import { cashDrawerReasons } from "../../../shared/cash/cash-drawer.ts";
import { writeAuditLog } from "../../access/audit/audit.ts";
import { loadUser } from "../../access/identity.ts";
import { secretMatches } from "../../access/secrets.ts";
import {
  isInForce,
  noPinFailures,
  noteSignInState,
  pinLocked,
  registerFailedPinAttempt,
} from "../../access/session/lockout.ts";
import { requireAuth, type SessionContext } from "../../access/session/session.ts";
import { getSettingsForStore } from "../../access/settings/settings.ts";
import { AppError } from "../../runtime/errors.ts";
import { clearedText } from "../../runtime/schemas.ts";
import { technicalLogger } from "../../runtime/technical-log.ts";
import type { StoredSale } from "../../sales/history/sale-records.ts";
import { requireCashDay } from "../sessions/open-session.ts";
import { type CashDrawerEventView, findTriggeredDrawerEvent, recordCashDrawerEvent } from "./drawer-events.ts";
import { type CashDrawerHardwareResult, dispatchCashDrawerHardware } from "./drawer-hardware.ts";

const userPinSchema = clearedText(32);
const openCashDrawerSchema = z.object({
  reason: z.enum(cashDrawerReasons),
  note: clearedText(500),
  userPin: userPinSchema,
});

/** A drawer that fails to open is recorded and answered like one that opens. */
export async function openCashDrawer(
  token: string,
  input: z.input<typeof openCashDrawerSchema>,
): Promise<CashDrawerEventView> {
  const session = requireAuth(token, "cash_drawer.open");
  const { storeId, userId } = session;
  const { reason, note, userPin } = openCashDrawerSchema.parse(input);
  if (reason === "OTHER" && !note) {
    throw new AppError("CASH_DRAWER_NOTE_REQUIRED", "Un détail est obligatoire lorsque la raison est Autre.");
  }
  const cashSession = requireCashDay(storeId, "Aucune session de caisse ouverte pour ouvrir le tiroir.");
  await verifyCurrentUserPin(userId, userPin);
  const hardware = await dispatchCashDrawerHardware(getSettingsForStore(storeId));
  logIfFailed(hardware, "cash_drawer.open_failed", { storeId, userId, reason });
  return recordCashDrawerEvent(session, { cashSessionId: cashSession.id, reason, note, triggerKey: null }, hardware);
}

const openedByReceipt: CashDrawerHardwareResult = {
  status: "SENT",
  message: "Ouverture déléguée au pilote lors de l’impression automatique du reçu.",
};

/**
 * Opens once per sale, and needs no drawer permission. Null when the sale or the settings call for no opening. Only a
 * drawer that opens with the receipt waits for it.
 */
export async function openCashDrawerForSale(
  session: SessionContext,
  { id: saleId, status, cashSessionId, payments, reference }: StoredSale,
  isReceiptSent: () => Promise<boolean>,
): Promise<CashDrawerEventView | null> {
  const { storeId, userId } = session;
  const tookCash = payments.some((payment) => payment.method === "CASH" && payment.status === "VALIDATED");
  if (status !== "PAID" || !cashSessionId || !tookCash) return null;
  const settings = getSettingsForStore(storeId);
  const { autoOpenAfterCashSale, driver } = settings.peripheralConfig.cashDrawer;
  if (!autoOpenAfterCashSale) return null;

  const triggerKey = `SALE:${saleId}`;
  const earlier = findTriggeredDrawerEvent(triggerKey);
  if (earlier) return earlier;
  const isOpened = driver === "PRINTER_DRIVER" && (await isReceiptSent());
  const hardware = isOpened ? openedByReceipt : await dispatchCashDrawerHardware(settings);
  logIfFailed(hardware, "cash_drawer.automatic_open_failed", { storeId, userId, saleId });
  const note = `Ouverture automatique après la vente ${reference}.`;
  return recordCashDrawerEvent(
    session,
    { cashSessionId, reason: "CHANGE_GIVEN_AFTER_SALE", note, triggerKey },
    hardware,
  );
}

/** Needs no cash day, and leaves an audit row but no drawer event. */
export async function testCashDrawer(token: string, userPin: string): Promise<CashDrawerHardwareResult> {
  const { storeId, userId } = requireAuth(token, "cash_drawer.open");
  await verifyCurrentUserPin(userId, userPinSchema.parse(userPin));
  const settings = getSettingsForStore(storeId);
  const hardware = await dispatchCashDrawerHardware(settings);
  const { driver } = settings.peripheralConfig.cashDrawer;
  writeAuditLog({
    storeId,
    userId,
    action: "cash_drawer.hardware_tested",
    entityType: "CompanySettings",
    entityId: settings.id,
    metadata: { driver, hardwareStatus: hardware.status, hardwareMessage: hardware.message },
  });
  logIfFailed(hardware, "cash_drawer.test_failed", { storeId, userId });
  return hardware;
}

/** Wrong PINs count as at the sign-in: whoever finds a till unlocked must not be able to try them all. */
async function verifyCurrentUserPin(userId: string, pin: string | null): Promise<void> {
  if (!pin) throw new AppError("CASH_DRAWER_PIN_REQUIRED", "PIN utilisateur requis.");
  const invalid = new AppError("CASH_DRAWER_PIN_INVALID", "PIN utilisateur invalide.");
  const { deletedAt, active, pinHash, pinLockedUntil } = loadUser(userId);
  if (deletedAt || !active || !pinHash) throw invalid;
  if (isInForce(pinLockedUntil)) throw pinLocked();
  const matches = await secretMatches(pin, pinHash);
  // Read again: other guesses may have locked the PIN while this one was compared.
  if (isInForce(loadUser(userId).pinLockedUntil)) throw pinLocked();
  if (!matches) {
    registerFailedPinAttempt(userId, "cash_drawer.pin_refused");
    throw invalid;
  }
  noteSignInState(userId, noPinFailures);
}

function logIfFailed(
  { status, message }: CashDrawerHardwareResult,
  event: string,
  data: Record<string, unknown>,
): void {
  if (status === "FAILED") void technicalLogger.warn({ category: "cash_drawer", event, message, data });
}
