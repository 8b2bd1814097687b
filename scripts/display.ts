/**
 * Ends the process with status 1 on Linux without an X11 or Wayland display.
 */
export function assertDisplay(): void {
  if (process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return;
  console.error(
    "Orvela POS opens a window, but there is no display here; `npm run shots` saves pictures of every screen instead.",
  );
  process.exit(1);
}
