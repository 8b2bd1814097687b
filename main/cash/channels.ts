import type { Operations } from "../../bridge/types.ts";
import { closeCashSession, openCashSession } from "./sessions/cash-day.ts";
import { cashOpeningContext, currentCashSession, listCashSessions } from "./sessions/cash-sessions.ts";

export const channels = {
  "cashSessions:current": currentCashSession,
  "cashSessions:openingContext": cashOpeningContext,
  "cashSessions:list": listCashSessions,
  "cashSessions:open": openCashSession,
  "cashSessions:close": closeCashSession,
} satisfies Operations;
