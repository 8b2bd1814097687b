/** Such a workstation holds its first-run data, or a part of the shop's, and must send none of it. */
export const isEnrolmentUnfinished = (connection: { bootstrapState: string } | null): boolean =>
  ["ACTIVATING", "APPLYING", "FAILED"].includes(connection?.bootstrapState ?? "");
