import type { Operations } from "../../bridge/types.ts";
import { getCurrentUser, lockSession, logout, reportSessionActivity, unlockWithPin } from "./session-life.ts";
import { loginWithPassword, loginWithPin } from "./sign-in.ts";

export const channels = {
  "auth:loginWithPassword": loginWithPassword,
  "auth:loginWithPin": loginWithPin,
  "auth:lockSession": lockSession,
  "auth:reportActivity": reportSessionActivity,
  "auth:unlockWithPin": unlockWithPin,
  "auth:getCurrentUser": getCurrentUser,
  "auth:logout": logout,
} satisfies Operations;
