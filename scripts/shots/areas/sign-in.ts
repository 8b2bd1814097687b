/*
 * Pictures the start of a new shop and the ways to sign in. Each screen names its moment in
 * `when`, as no user is signed in for them.
 */
import { press, type Screen } from "../screen.ts";

export const screens: readonly Screen[] = [
  { name: "first-start", when: "first start" },
  { name: "first-start-create", when: "first start", act: press(".button.lg") },
  { name: "first-start-connect", when: "first start", act: press(".button.lg.secondary") },
  { name: "sign-in", when: "signed out" },
  { name: "sign-in-pin", when: "signed out", act: press(".pin .input") },
  { name: "sign-in-password", when: "signed out", act: press(".segmented button:last-child") },
];
