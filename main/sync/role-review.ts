/** Closes the pending review of a role that the cloud changed. Returns whether there was one. */
export function acknowledgeLocalRoleCloudReview(_cloudStoreId: string, _roleId: string): boolean {
  return false;
}
