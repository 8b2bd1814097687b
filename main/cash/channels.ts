/*
 * Ties the channel names of cash days, returns, cash operations, the drawer and end-of-sale
 * peripherals to the functions that answer them. It holds no logic of its own: arguments and
 * results pass between caller and handler as they are.
 */
import type { Operations } from "../../bridge/types.ts";
import { listCashDrawerEvents, listCurrentSessionCashDrawerEvents } from "./drawer/drawer-lists.ts";
import { openCashDrawer, testCashDrawer } from "./drawer/open-drawer.ts";
import { completeSalePeripherals } from "./end-of-sale.ts";
import { cancelCashOperation } from "./operations/cancel-operation.ts";
import { createCashOperation } from "./operations/create-operation.ts";
import {
  listCashOperations,
  listCurrentSessionCashOperations,
  summaryCurrentSessionCashOperations,
} from "./operations/operation-lists.ts";
import { cancelReturn } from "./returns/return-cancellation.ts";
import { createReturn } from "./returns/return-creation.ts";
import { getReturnById } from "./returns/return-detail.ts";
import { listReturns } from "./returns/return-list.ts";
import { getReturnPreview } from "./returns/return-preview.ts";
import { previewReturnReceipt, printReturnReceipt } from "./returns/return-receipts.ts";
import { searchSaleForReturn } from "./returns/sale-lookup.ts";
import { closeCashSession, openCashSession } from "./sessions/cash-day.ts";
import { listCashSessions } from "./sessions/cash-session-list.ts";
import { cashOpeningContext, currentCashSession } from "./sessions/cash-sessions.ts";

/**
 * The map adds no permission check. The two drawer lists, for instance, call requireAuth with the
 * token they receive. Handlers may return a plain value or a promise:
 * "cashDrawer:listCurrentSession" answers directly, while "cashDrawer:list" is async and may
 * search in a worker, so a caller has to cope with both. `satisfies` checks the entries against
 * Operations without widening them, so each handler's own signature stays visible to whoever
 * imports the map.
 */
export const channels = {
  "cashSessions:current": currentCashSession,
  "cashSessions:openingContext": cashOpeningContext,
  "cashSessions:list": listCashSessions,
  "cashSessions:open": openCashSession,
  "cashSessions:close": closeCashSession,
  "returns:searchSaleForReturn": searchSaleForReturn,
  "returns:getPreview": getReturnPreview,
  "returns:create": createReturn,
  "returns:cancel": cancelReturn,
  "returns:getById": getReturnById,
  "returns:list": listReturns,
  "returns:printReceipt": printReturnReceipt,
  "returns:previewReceipt": previewReturnReceipt,
  "cashOperations:listCurrentSession": listCurrentSessionCashOperations,
  "cashOperations:summaryCurrentSession": summaryCurrentSessionCashOperations,
  "cashOperations:list": listCashOperations,
  "cashOperations:create": createCashOperation,
  "cashOperations:cancel": cancelCashOperation,
  "cashDrawer:open": openCashDrawer,
  "cashDrawer:listCurrentSession": listCurrentSessionCashDrawerEvents,
  "cashDrawer:list": listCashDrawerEvents,
  "cashDrawer:test": testCashDrawer,
  "peripherals:completeSale": completeSalePeripherals,
} satisfies Operations;
