// What the service answers about the cash in the drawer.
import type { PayloadOf, ReplyOf } from "../../shell/service.ts";

export type CashSessionView = ReplyOf<"cashSessions:list">[number];
export type CashOpeningContext = ReplyOf<"cashSessions:openingContext">;
export type SessionOperations = ReplyOf<"cashOperations:listCurrentSession">;
export type CashOperationView = ReplyOf<"cashOperations:create">;
export type CashDrawerEventView = ReplyOf<"cashDrawer:open">;

export type CashOperationInput = PayloadOf<"cashOperations:create">["operation"];
