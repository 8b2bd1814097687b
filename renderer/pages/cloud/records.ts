import type { ReplyOf } from "../../shell/service.ts";

export type CloudSettings = ReplyOf<"cloudApi:getSettings">;
export type CloudSyncStatus = ReplyOf<"cloudApi:getStatus">;
export type ConnectionTest = ReplyOf<"cloudApi:testConnection">;
export type OutboxEvent = ReplyOf<"cloudApi:listOutbox">["items"][number];
export type InboxEvent = ReplyOf<"cloudApi:listInbox">["items"][number];
export type SyncLogEntry = ReplyOf<"cloudApi:listLogs">["items"][number];
export type SyncConflict = ReplyOf<"cloudApi:listConflicts">["items"][number];
export type ActivationCode = ReplyOf<"activationCodes:list">[number];
export type ReferenceUser = ReplyOf<"stores:referenceUsers">[number];
/** A record of the local registry, to which activation codes are tied. */
export type StoreDevice = ReplyOf<"storeDevices:list">[number];
export type ActivatedDevices = ReplyOf<"storeDevices:listActivated">;
/** A workstation as the cloud knows it. */
export type Installation = ActivatedDevices["items"][number];
