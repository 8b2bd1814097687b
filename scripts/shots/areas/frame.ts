import { press, type Screen } from "../screen.ts";

export const screens: readonly Screen[] = [
  { name: "user-menu", path: "/", act: press("button.user") },
  {
    name: "locked",
    path: "/sales",
    async act(page) {
      await press(".action-stack .button:nth-child(2)")(page);
      await page.locator(".lock-card").waitFor();
    },
  },
];
