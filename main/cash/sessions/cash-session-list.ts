// Each listed cash day adds up all of its payments. That would hold up a busy till, so it runs in a worker thread.
import { z } from "zod";
import { clamp } from "../../../shared/pricing/amounts.ts";
import { requireAuth } from "../../access/session/session.ts";
import { readInWorker } from "../../database/read-in-worker.ts";
import type * as cashSessions from "./cash-sessions.ts";
import { type CashSessionView, visibilityFor } from "./cash-sessions.ts";

const worker = readInWorker<typeof cashSessions>(new URL("./cash-sessions.ts", import.meta.url));

export async function listCashSessions(token: string, limit?: number): Promise<CashSessionView[]> {
  const session = requireAuth(token, "cash_session.read");
  const take = clamp(Math.trunc(z.number().nullish().parse(limit) ?? 100), 1, 300);
  return worker.readCashSessions(session.storeId, take, visibilityFor(session));
}
