/** Why the drawer was opened. OTHER needs a note. */
export const cashDrawerReasons = [
  "CHANGE_GIVEN_AFTER_SALE",
  "MONEY_EXCHANGE",
  "CASH_CHECK",
  "DRAWER_TEST",
  "OTHER",
] as const;

/** What the cash control page can be narrowed to: the openings by hand, for a reason, or those after a sale. */
export const cashDrawerOccasions = [...cashDrawerReasons, "AUTOMATIC"] as const;

/** What became of the command. SIMULATED is the training profile, where nothing is sent. */
export const cashDrawerHardwareStatuses = ["NOT_CONFIGURED", "SENT", "FAILED", "SIMULATED"] as const;
export type CashDrawerHardwareStatus = (typeof cashDrawerHardwareStatuses)[number];
