import { press, type Screen } from "../screen.ts";

export const screens: readonly Screen[] = [
  { name: "training-sign-in", when: "training, signed out", act: press(".accounts .button") },
  { name: "training", when: "training", path: "/training" },
  { name: "training-till", when: "training", path: "/sales" },
];
