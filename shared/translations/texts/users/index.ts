/*
 * Joins the texts about users, roles, permissions and devices into one tree, so a reader reaches
 * them by a path such as users.audit.title. Each imported object becomes a branch under its own
 * name, and a few texts shared across the area sit at the top.
 */
import type { TextTree } from "../../text.ts";
import { activationRecords } from "./activation-records.ts";
import { audit } from "./audit.ts";
import { cloudDevices } from "./cloud-devices.ts";
import { devices } from "./devices.ts";
import { page } from "./page.ts";
import { permissionLabels } from "./permission-labels.ts";
import { permissionModules } from "./permission-modules.ts";
import { permissionResources } from "./permission-resources.ts";
import { role } from "./role.ts";
import { tabs } from "./tabs.ts";
import { toasts } from "./toasts.ts";
import { user } from "./user.ts";
import { validation } from "./validation.ts";

/**
 * Shorthand properties make the import name the path segment, so renaming an import moves its
 * whole branch. In confirmPrompt, \n is a real line break and the single quotes let the double
 * quotes around {expected} stand unescaped: with CAISSE, the second English line reads: Type
 * "CAISSE" to confirm.
 */
export const users = {
  permissionRequired: ["Permission requise", "Permission needed", "Permissão necessária"],
  limitedAccess: ["Accès limité", "Limited access", "Acesso limitado"],
  confirmPrompt: ['{message}\nTapez "{expected}" pour confirmer.', '{message}\nType "{expected}" to confirm.', '{message}\nEscreva "{expected}" para confirmar.'],
  sensitive: ["Sensible", "Sensitive", "Sensível"],
  validation,
  page,
  tabs,
  user,
  role,
  audit,
  toasts,
  permissionModules,
  permissionResources,
  permissionLabels,
  devices,
  activationRecords,
  cloudDevices,
} as const satisfies TextTree;
