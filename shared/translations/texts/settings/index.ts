/*
 * Joins the text trees of the settings area into one branch, which texts publishes as settings.
 */
import type { TextTree } from "../../text.ts";
import { advanced } from "./advanced.ts";
import { backup } from "./backup.ts";
import { currency } from "./currency.ts";
import { devices } from "./devices.ts";
import { general } from "./general.ts";
import { interfaceTexts } from "./interface.ts";
import { page } from "./page.ts";
import { payments } from "./payments.ts";
import { pos } from "./pos.ts";
import { receipt } from "./receipt.ts";
import { sections } from "./sections.ts";
import { updates } from "./updates.ts";
import { validation } from "./validation.ts";

/**
 * The word interface is reserved in module code and cannot name a variable, so the import is
 * called interfaceTexts; as a property name it is allowed, which keeps the path
 * settings.interface.
 */
export const settings = {
  page,
  sections,
  general,
  validation,
  receipt,
  devices,
  pos,
  payments,
  interface: interfaceTexts,
  backup,
  updates,
  advanced,
  currency,
} as const satisfies TextTree;
