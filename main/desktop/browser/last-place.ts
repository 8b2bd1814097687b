// The browser needs the window's bounds before it can report the display size, so the last bounds are remembered.
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { FirstPlace } from "./browser.ts";

const fileIn = (folder: string) => path.join(folder, "window-place.json");

export function readLastPlace(folder: string): FirstPlace | null {
  try {
    return JSON.parse(readFileSync(fileIn(folder), "utf8"));
  } catch {
    return null;
  }
}

export function saveLastPlace(folder: string, place: FirstPlace): void {
  mkdirSync(folder, { recursive: true });
  writeFileSync(fileIn(folder), JSON.stringify(place));
}
