/*
 * Runs the profile preparation on a real temporary folder and checks what is left on disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { prepareProfile } from "./browser-profile.ts";

test("a profile with autofill loses what it kept, and keeps its other preferences", () => {
  const folder = mkdtempSync(path.join(tmpdir(), "profile-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = (name: string) => path.join(folder, "Default", name);
  mkdirSync(file(""));
  // Autofill without `profile_enabled: false` counts as switched on, so the preparation does not
  // return early.
  writeFileSync(file("Preferences"), JSON.stringify({ printing: "as chosen", autofill: { last_version: 1 } }));
  writeFileSync(file("Web Data"), "purchasePrice 400.00");

  prepareProfile(folder, "/documents");
  expect(existsSync(file("Web Data"))).toBe(false);
  // The whole autofill entry is replaced, so `last_version` goes. Stored preferences also keep the
  // first-start defaults from being added.
  expect(JSON.parse(readFileSync(file("Preferences"), "utf8"))).toEqual({
    printing: "as chosen",
    autofill: { profile_enabled: false, credit_card_enabled: false },
  });
});
