/** Closes what an administrator had to check of a role that the cloud changed. Says whether there was something to close. */
export function acknowledgeLocalRoleCloudReview(_cloudStoreId: string, _roleId: string): boolean {
  return false;
}
