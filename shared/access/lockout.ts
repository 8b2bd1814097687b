/** How long five wrong passwords or PINs keep their user out. */
export const passwordLockMinutes = 15;
export const pinLockMinutes = 10;
