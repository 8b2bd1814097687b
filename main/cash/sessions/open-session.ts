// The register that this till sells on, and its open cash day: what sales, returns and cash operations attach to.
import type { Row } from "../../../schema/tables.ts";
import { getDatabaseClient } from "../../database/client.ts";
import { oldestFirst } from "../../database/layer/index.ts";
import { AppError, assertFound } from "../../runtime/errors.ts";

/** The oldest register of the store that is in use. */
export const findActiveRegister = (storeId: string): Row<"Register"> | null =>
  getDatabaseClient().one("Register", { storeId, active: true, deletedAt: null }, { orderBy: oldestFirst });

export const activeRegister = (storeId: string): Row<"Register"> =>
  assertFound(findActiveRegister(storeId), "Aucune caisse active configurée.");

/** The newest, should synchronisation have brought a second one. */
export const findOpenCashSession = (storeId: string, registerId: string): Row<"CashSession"> | null =>
  getDatabaseClient().one(
    "CashSession",
    { storeId, registerId, status: "OPEN" },
    { orderBy: { openedAt: "desc", id: "desc" } },
  );

export const requireOpenCashSession = (storeId: string, registerId: string): Row<"CashSession"> =>
  assertFound(findOpenCashSession(storeId, registerId), "Ouvrez la caisse avant de vendre.");

/** The open session of the active register; null also when the store has no such register. */
export function findCurrentCashSession(storeId: string): Row<"CashSession"> | null {
  const register = findActiveRegister(storeId);
  return register && findOpenCashSession(storeId, register.id);
}

type OpenSession = Row<"CashSession"> & { register: Row<"Register"> };

/** Like `findCurrentCashSession`, but with the register. A store without an active register is refused. */
export function currentOpenCashSession(storeId: string): OpenSession | null {
  const register = activeRegister(storeId);
  const session = findOpenCashSession(storeId, register.id);
  return session && { ...session, register };
}

/** For what moves cash outside a sale. `refusal` tells the user what needs the open cash day. */
export function requireCashDay(storeId: string, refusal: string): OpenSession {
  const session = currentOpenCashSession(storeId);
  if (!session) throw new AppError("CASH_SESSION_REQUIRED", refusal);
  return session;
}

export const describeOpenSession = ({ id, reference, status, registerId, register, openedAt }: OpenSession) => ({
  id,
  reference,
  status,
  registerId,
  registerName: register.name,
  openedAt,
});
