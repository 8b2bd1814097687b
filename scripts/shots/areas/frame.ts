/*
 * Pictures the user menu and the locked till, waiting for the overlay so that the lock is really
 * in the picture.
 */
import { press, type Screen } from "../screen.ts";

export const screens: readonly Screen[] = [
  { name: "user-menu", path: "/", act: press("[data-sidebar] [aria-haspopup]") },
  {
    name: "locked",
    path: "/sales",
    async act(page) {
      await press("button:has(.lucide-lock)")(page);
      await page.locator(".pos-lock-overlay").waitFor();
    },
  },
];
