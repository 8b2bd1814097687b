/*
 * Gathers the text groups of the API Cloud screens into one tree, so that callers reach a text by
 * path, for example apiCloud.health.titles.offline. It adds no wording of its own.
 */
import type { TextTree } from "../../text.ts";
import { actions } from "./actions.ts";
import { activity } from "./activity.ts";
import { config } from "./config.ts";
import { conflicts } from "./conflicts.ts";
import { empty } from "./empty.ts";
import { health } from "./health.ts";
import { loading } from "./loading.ts";
import { moduleSelector } from "./module-selector.ts";
import { modules } from "./modules.ts";
import { page } from "./page.ts";
import { queue } from "./queue.ts";
import { statusPanel } from "./status-panel.ts";
import { syncLevel } from "./sync-level.ts";
import { syncStatus } from "./sync-status.ts";
import { tables } from "./tables.ts";
import { tabs } from "./tabs.ts";
import { toasts } from "./toasts.ts";
import { workspace } from "./workspace.ts";

/**
 * Shorthand properties turn each imported name into a key, so renaming an export in a group's
 * module also changes the path callers use. Importing a new group is not enough: it becomes
 * reachable once it is listed here too.
 */
export const apiCloud = {
  activity,
  page,
  workspace,
  tabs,
  actions,
  health,
  statusPanel,
  queue,
  conflicts,
  config,
  moduleSelector,
  modules,
  toasts,
  tables,
  syncStatus,
  syncLevel,
  loading,
  empty,
} as const satisfies TextTree;
