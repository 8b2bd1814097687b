// Prepares the browser profile with the preferences that a till needs.
import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import path from "node:path";

// The browser would offer old values under every field, and keep purchase prices and customers' names on disk.
const autofill = { profile_enabled: false, credit_card_enabled: false };
const filesWithTypedValues = [
  "Web Data",
  "Web Data-journal",
  "Account Web Data",
  "Account Web Data-journal",
  "Sessions",
];

// Margins type 0 keeps the margins that receipts and coupons set themselves. They need no header or footer.
const printDialog = { version: 2, marginsType: 0, isHeaderFooterEnabled: false, isCssBackgroundEnabled: true };

const firstPreferences = (saveFolder: string) => ({
  credentials_enable_service: false,
  translate: { enabled: false },
  // The download bubble would be cut off in a window without a toolbar.
  download_bubble: { partial_view_enabled: false },
  // The download dialog overwrites files without asking. Without the dialog, a download picks an unused name.
  download: { prompt_for_download: false, default_directory: saveFolder },
  printing: { print_preview_sticky_settings: { appState: JSON.stringify(printDialog) } },
});

/** Before every start of the browser. A profile that had autofill switched on loses what it kept. */
export function prepareProfile(folder: string, saveFolder: string): void {
  removeStaleLock(path.join(folder, "SingletonLock"));
  const profile = path.join(folder, "Default");
  const file = path.join(profile, "Preferences");
  const stored = readPreferences(file);
  if (stored?.autofill?.profile_enabled === false) return;
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  for (const name of filesWithTypedValues) rmSync(path.join(profile, name), { recursive: true, force: true });
  writeFileSync(file, JSON.stringify({ ...(stored ?? firstPreferences(saveFolder)), autofill }));
  // Without this file, the browser overwrites the preferences at its first start.
  writeFileSync(path.join(folder, "First Run"), "");
}

function readPreferences(file: string): { autofill?: Partial<typeof autofill> } | null {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return null;
  }
}

/** After a power cut and a change of host name, the browser would treat its stale lock as another computer's. */
function removeStaleLock(lock: string): void {
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // There is no lock.
  }
}
