import type { ReplyOf } from "../../shell/service.ts";

export type CloudSettings = ReplyOf<"cloudApi:getSettings">;
export type CloudSyncStatus = ReplyOf<"cloudApi:getStatus">;
export type ConnectionTest = ReplyOf<"cloudApi:testConnection">;
export type OutboxEvent = ReplyOf<"cloudApi:listOutbox">["items"][number];
export type InboxEvent = ReplyOf<"cloudApi:listInbox">["items"][number];
export type SyncLogEntry = ReplyOf<"cloudApi:listLogs">["items"][number];
export type SyncConflict = ReplyOf<"cloudApi:listConflicts">["items"][number];
