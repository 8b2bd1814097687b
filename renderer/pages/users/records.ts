/*
 * Takes the record types from the service's replies, where `[number]` stands for one row of a
 * list.
 */
import type { ReplyOf } from "../../shell/service.ts";

export type UserSummary = ReplyOf<"users:list">[number];
export type UserDetail = ReplyOf<"users:getById">;
export type RoleListItem = ReplyOf<"roles:list">[number];
export type RoleDetail = ReplyOf<"roles:getById">;
export type PermissionGroup = ReplyOf<"permissions:listGrouped">[number];
