// Cash that enters or leaves the drawer outside sales and returns.
import type { PermissionKey } from "../access/permission-catalog.ts";

export const cashOperationTypes = ["WITHDRAWAL", "DEPOSIT", "EXPENSE", "CORRECTION"] as const;
export type CashOperationType = (typeof cashOperationTypes)[number];

/** Only a correction has a direction. */
export const cashOperationDirections = ["INCREASE", "DECREASE"] as const;

export const maxCashOperationCents = 2 ** 31 - 1;

/** An approving manager needs the same permission as the user who asks. */
export const cashOperationRules = {
  WITHDRAWAL: { permission: "cash_operations.create_withdrawal", needsApproval: true },
  DEPOSIT: { permission: "cash_operations.create_deposit", needsApproval: false },
  EXPENSE: { permission: "cash_operations.create_expense", needsApproval: false },
  CORRECTION: { permission: "cash_operations.create_correction", needsApproval: true },
} as const satisfies Record<CashOperationType, { permission: PermissionKey; needsApproval: boolean }>;
